import { reorderMarkdownTableColumn } from '../../../content/tables/pipe-table-editing.js';
import { closestElement } from '../closest-element.js';
import { type LiveTableEditor, selectionOfCell, type TableEditing } from './editing.js';
import { closeLiveTableToolbarMenus, toggleLiveTablePalette } from './palette.js';
import { cellInfo, nearestHeaderColumn } from './preview.js';
import { tableEditAt } from './tools.js';

/** A pointer that moved less than this was held still. */
const DRAG_DISTANCE = 4;

/** A press on a cell, which selects as far as the pointer goes. */
interface CellPress {
  readonly pointerId: number;
  readonly startX: number;
  readonly startY: number;
  readonly hasMoved: boolean;
  /** Within the field of an open cell a moving pointer selects text. */
  readonly isInField: boolean;
}

interface ColumnDrag {
  readonly pointerId: number;
  readonly fromColumn: number;
  readonly toColumn: number;
}

function take(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

/** What the pointer does to tables: it selects cells, opens one, moves columns and presses tools. */
export function createTableGestures(editing: TableEditing, editor: LiveTableEditor) {
  const { getView, getMode, isEditable, documentRoot, onSelect } = editor;
  let press: CellPress | null = null;
  let drag: ColumnDrag | null = null;

  /** Moves are found by their place, so a pointer that is gone already does no harm. */
  function capturePointer(pointerId: number): void {
    try {
      getView()?.dom.setPointerCapture(pointerId);
    } catch {
      // The pointer is not pressed any more.
    }
  }

  function beginPress({ pointerId, clientX, clientY }: PointerEvent, isInField: boolean): void {
    press = { pointerId, startX: clientX, startY: clientY, hasMoved: false, isInField };
  }

  function beginColumnDrag({ pointerId }: PointerEvent): void {
    const selection = editing.selection();
    if (!selection || !isEditable()) return;
    const column = selection.anchorColumn;
    drag = { pointerId, fromColumn: column, toColumn: column };
    capturePointer(pointerId);
    editing.showDropColumn(column);
  }

  function finishColumnDrag({ fromColumn, toColumn }: ColumnDrag, isApplied: boolean): void {
    drag = null;
    editing.showDropColumn(null);
    if (!isApplied || fromColumn === toColumn) return;
    const isMoved = editing.edit((source) =>
      reorderMarkdownTableColumn(source, fromColumn, toColumn),
    );
    const selection = editing.selection();
    if (isMoved && selection) {
      editing.select({ ...selection, anchorColumn: toColumn, focusColumn: toColumn });
    }
  }

  /** Presses on the tools act at once. */
  function pressTool(event: PointerEvent): boolean {
    const { target } = event;
    const toolbar = closestElement(target, '.cm-live-table-format-toolbar');
    const trigger = closestElement(target, '[data-live-table-menu-toggle]');
    const edit = tableEditAt(target);
    if (closestElement(target, '[data-live-table-toolbar-close]')) editing.leave();
    else if (toolbar && trigger) toggleLiveTablePalette(toolbar, trigger);
    else if (edit) editing.edit(edit);
    else if (closestElement(target, '[data-live-table-column-handle]')) beginColumnDrag(event);
    else return false;
    take(event);
    return true;
  }

  function handlePointerDown(event: PointerEvent): void {
    const view = getView();
    if (!view || getMode() !== 'live') return;
    const isPrimary = event.button === 0;
    if (closestElement(event.target, '.cm-live-table-cell-editor')) {
      if (isPrimary) beginPress(event, true);
      return;
    }
    if (pressTool(event)) return;

    const cell = cellInfo(event.target);
    if (!isPrimary || !cell) return;
    take(event);
    closeLiveTableToolbarMenus(view.dom);
    // An open cell is committed by that, and a row that came back for it may go.
    editing.select(selectionOfCell(cell));
    const selection = editing.selection();
    if (selection) onSelect(selection);
    beginPress(event, false);
    capturePointer(event.pointerId);
  }

  function handlePointerMove(event: PointerEvent): void {
    // On a Mac a press with Control opens the system's menu, which takes the release.
    if (event.buttons === 0) handlePointerCancel(event);
    const view = getView();
    const selection = editing.selection();
    if (!view || !selection) return;
    const { pointerId, clientX, clientY } = event;
    if (drag?.pointerId === pointerId) {
      take(event);
      const column = nearestHeaderColumn(view.dom, selection.startLine, clientX);
      if (column === null || column === drag.toColumn) return;
      drag = { ...drag, toColumn: column };
      editing.showDropColumn(column);
      return;
    }
    if (press?.pointerId !== pointerId) return;

    const cell = cellInfo(documentRoot.elementFromPoint(clientX, clientY));
    const isOtherCell =
      cell?.startLine === selection.startLine &&
      (cell.row !== selection.focusRow || cell.column !== selection.focusColumn);
    if (press.isInField && !press.hasMoved) {
      if (!isOtherCell) return;
      capturePointer(pointerId);
      // With the focus the editor would take the text that the mouse marks on its way for its own.
      view.scrollDOM.focus({ preventScroll: true });
      editing.commitCell();
    }
    take(event);
    // The cells can shift under a resting pointer when the press closed another cell.
    const distance = Math.hypot(clientX - press.startX, clientY - press.startY);
    if (!press.hasMoved && distance < DRAG_DISTANCE) return;
    press = { ...press, hasMoved: true };
    if (!isOtherCell) return;
    editing.select({ ...selection, focusRow: cell.row, focusColumn: cell.column });
  }

  function handlePointerUp(event: PointerEvent): void {
    if (drag?.pointerId === event.pointerId) {
      take(event);
      finishColumnDrag(drag, true);
      return;
    }
    if (press?.pointerId !== event.pointerId) return;
    const { hasMoved, isInField } = press;
    press = null;
    editing.scheduleRefresh();
    if (isInField && !hasMoved) return;
    take(event);
    if (hasMoved) getView()?.focus();
    else editing.openCell();
  }

  function handlePointerCancel({ pointerId }: PointerEvent): void {
    if (drag?.pointerId === pointerId) finishColumnDrag(drag, false);
    if (press?.pointerId === pointerId) press = null;
  }

  const isOutside = ({ target }: Event): boolean =>
    !(target instanceof Node && getView()?.dom.contains(target));

  return {
    handlePointerDown,
    handlePointerMove,
    handlePointerUp,
    handlePointerCancel,
    handleDocumentPointerUp(event: PointerEvent) {
      if (isOutside(event)) handlePointerUp(event);
    },
    handleDocumentPointerCancel(event: PointerEvent) {
      if (isOutside(event)) handlePointerCancel(event);
    },
  };
}
