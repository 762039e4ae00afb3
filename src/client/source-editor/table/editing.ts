import { EditorView, type ViewUpdate } from '@codemirror/view';
import { cellSourceFromText } from '../../../content/tables/cell-text.js';
import { replaceMarkdownTableCell } from '../../../content/tables/pipe-table-editing.js';
import {
  type MarkdownTableSelection,
  normalizeMarkdownTableSelection,
} from '../../../content/tables/pipe-table.js';
import { giveKeys, returnKeys, selectedCells } from '../key-owner.js';
import type { LiveInteractionOptions, LiveTableSelection } from '../live-context.js';
import { canUndo, undo } from '../undo-history.js';
import {
  type CellField,
  createCellInput,
  placeCellInput,
  showRenderedCell,
  typeText,
} from './cell-field.js';
import { mergedCellText } from './cell-merge.js';
import { lostRowOf, paragraphAtLostRow, returnedRowOf, returnRow } from './lost-row.js';
import type { TableTranslator } from './messages.js';
import { isInCells, movedCell, movedPosition } from './moves.js';
import { closeLiveTableToolbarMenus } from './palette.js';
import { renderedCell } from './preview.js';
import { showTableSelection } from './selection.js';
import {
  adjacentCell,
  type CellPosition,
  type LiveTableBlock,
  tableBlockAtLine,
  tableChanges,
} from './source.js';
import type { TableEdit } from './tools.js';

export type LiveTableEditor = Omit<LiveInteractionOptions<LiveTableSelection>, 'locale'>;

interface SelectedTable {
  readonly view: EditorView;
  readonly block: LiveTableBlock;
  readonly range: MarkdownTableSelection;
}

/** The selected cells of a table, and the text field in which one of them is edited. */
export interface TableEditing {
  readonly selection: () => LiveTableSelection | null;
  readonly select: (selection: LiveTableSelection) => void;
  readonly clear: (options?: { readonly commit?: boolean }) => void;
  /** Gives the keys back to the text, with the cursor below the table. */
  readonly leave: (options?: { readonly commit?: boolean }) => void;
  readonly selectedTable: () => SelectedTable | null;
  /** Edits the selected cell, or the first one of several. */
  readonly openCell: () => boolean;
  /** Writes at the cursor of the open cell, or behind the words of the one that opens. */
  readonly typeInCell: (text: string) => boolean;
  readonly isCellOpen: () => boolean;
  readonly commitCell: (options?: { readonly move?: number }) => boolean;
  readonly cancelCell: () => boolean;
  /** Writes what was typed so far, and leaves the cell open for more. */
  readonly saveCell: () => void;
  /** Changes the selected cells, unless the edit does not fit them. */
  readonly edit: (operation: TableEdit) => boolean;
  /** Where a dragged column would go; null when none is dragged. */
  readonly showDropColumn: (column: number | null) => void;
  readonly handleUpdate: (update: ViewUpdate) => void;
  readonly scheduleRefresh: () => void;
  readonly destroy: () => void;
}

export function selectionOfCell({ startLine, row, column }: CellPosition): LiveTableSelection {
  return { startLine, anchorRow: row, anchorColumn: column, focusRow: row, focusColumn: column };
}

const isCell = (cells: LiveTableSelection, { startLine, row, column }: CellPosition): boolean =>
  cells.startLine === startLine &&
  [cells.anchorRow, cells.focusRow].every((each) => each === row) &&
  [cells.anchorColumn, cells.focusColumn].every((each) => each === column);

export function createTableEditing(
  { getView, getMode, isEditable, documentRoot }: LiveTableEditor,
  translate: TableTranslator,
): TableEditing {
  let field: CellField | null = null;
  let dropColumn: number | null = null;
  let refreshHandle = 0;

  function selection(): LiveTableSelection | null {
    const view = getView();
    return view && selectedCells(view.state);
  }

  function select(cells: LiveTableSelection): void {
    const view = getView();
    if (view) giveKeys(view, { kind: 'cells', cells });
  }

  function refresh(): void {
    cancelAnimationFrame(refreshHandle);
    refreshHandle = 0;
    const view = getView();
    if (!view) return;
    const look = { selection: selection(), dropColumn, isEditable: isEditable() };
    showTableSelection(view.dom, view.state.doc, look);
  }

  function scheduleRefresh(): void {
    refreshHandle ||= requestAnimationFrame(refresh);
  }

  /** The table of the selected cells as the document has it now. */
  function selectedTable(): SelectedTable | null {
    const [view, cells] = [getView(), selection()];
    const block = view && cells && tableBlockAtLine(view.state.doc, cells.startLine);
    const range = normalizeMarkdownTableSelection(cells, block?.table);
    return view && block && range ? { view, block, range } : null;
  }

  function write(view: EditorView, block: LiveTableBlock, source: string): boolean {
    scheduleRefresh();
    const changes = tableChanges(block, source);
    if (changes.length === 0) return false;
    // An event of its own kind is a step of its own for undo.
    view.dispatch({ changes, userEvent: 'table' });
    return true;
  }

  /** The cell on the page, which the editor only draws near the visible lines. */
  function drawnCell(view: EditorView, position: CellPosition, from: number): HTMLElement | null {
    const cell = renderedCell(view.dom, position);
    if (cell) return cell;
    view.dispatch({ effects: EditorView.scrollIntoView(from) });
    // Asked for a place, the editor scrolls and draws at once.
    view.coordsAtPos(from);
    return renderedCell(view.dom, position);
  }

  function openCell(): boolean {
    commitCell();
    const selected = selectedTable();
    if (!selected || !isEditable() || getMode() !== 'live') return false;
    const { view, block, range } = selected;
    const { minRow: row, minColumn: column } = range;
    const source = block.table.visualRows[row]?.cells[column]?.content;
    if (source === undefined) return false;
    const position = { startLine: block.startLine, row, column };
    const cell = drawnCell(view, position, block.from);
    if (!cell) return false;

    const input = createCellInput(source, translate('cell.edit'), {
      commit: commitCell,
      cancel: () => leave({ commit: false }),
      undo: undoBefore,
      leave: () => {
        if (field?.input === input) leaveCell();
      },
    });
    field = { ...position, cell, input, source, rendered: placeCellInput(cell, input) };
    select(selectionOfCell(position));
    scheduleRefresh();
    return true;
  }

  /** Takes the open field. Its focus goes to the editor, where undo and further keys are heard. */
  function takeField(): CellField | null {
    const taken = field;
    field = null;
    if (taken && documentRoot.activeElement === taken.input) getView()?.focus();
    scheduleRefresh();
    return taken;
  }

  function cancelCell(): boolean {
    const taken = takeField();
    if (taken) showRenderedCell(taken);
    return taken !== null;
  }

  /** With nothing typed into the open field, the last change of the document is taken back. */
  function undoBefore(): void {
    const view = getView();
    if (!view || !canUndo(view.state)) return;
    cancelCell();
    undo(view);
  }

  /** What was typed into a row outlives it: the row comes back, or the text stands for itself. */
  function rescueText(): void {
    const view = getView();
    if (!view || !field?.lostRow) return;
    const { lostRow, ...open } = field;
    const { input, source, column } = open;
    const text = input.value.trim();
    if (text === source || text === '') return;
    const { doc } = view.state;
    const returned = returnRow(doc, lostRow);
    if (returned) {
      const { changes, startLine, row } = returned;
      view.dispatch({ changes, userEvent: 'table' });
      field = { ...open, startLine, row, returnedRow: lostRow.source };
      if (!selection()) select(selectionOfCell({ startLine, row, column }));
      return;
    }
    field = null;
    const changes = paragraphAtLostRow(doc, lostRow, text);
    const anchor = changes.from + changes.insert.trimEnd().length;
    view.dispatch({ changes, selection: { anchor }, scrollIntoView: true, userEvent: 'table' });
    view.focus();
  }

  /** The table of an open cell with what was typed; null where it has no such cell any more. */
  function typedEdit({ state }: EditorView, { input, source, ...position }: CellField) {
    const { startLine, row, column } = position;
    const block = tableBlockAtLine(state.doc, startLine);
    const present = block?.table.visualRows[row]?.cells[column]?.content ?? source;
    const text = cellSourceFromText(mergedCellText(source, input.value, present));
    const result = block && replaceMarkdownTableCell(block.source, row, column, text);
    return result && { block, source: result.source, text, isMerged: present !== source };
  }

  function saveCell(): void {
    rescueText();
    const view = getView();
    if (!view || !field || field.input.value === field.source) return;
    const edit = typedEdit(view, field);
    if (!edit) return;
    // What others wrote in the cell is part of it from here on.
    if (edit.isMerged) field.input.value = edit.text;
    field = { ...field, source: edit.text };
    write(view, edit.block, edit.source);
  }

  function commitCell({ move = 0 }: { readonly move?: number } = {}): boolean {
    rescueText();
    const taken = takeField();
    const view = getView();
    if (!taken || !view) return false;
    const edit = typedEdit(view, taken);
    const isTyped = taken.input.value !== taken.source;
    if (!edit || !isTyped || !write(view, edit.block, edit.source)) showRenderedCell(taken);
    if (!edit) return false;

    const unneeded = !isTyped && move === 0 && returnedRowOf(view.state.doc, taken);
    if (unneeded) view.dispatch({ changes: unneeded, userEvent: 'table' });
    const neighbour = move === 0 ? null : adjacentCell(edit.block.table, taken, move);
    if (neighbour) {
      select(selectionOfCell(neighbour));
      openCell();
      field?.cell.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    }
    return true;
  }

  /** The field lost the focus, or a change of the document drew its table anew. */
  function leaveCell(): void {
    rescueText();
    const view = getView();
    if (!view || !field) return;
    const { input, lostRow } = field;
    if (documentRoot.activeElement === input && documentRoot.hasFocus()) return;
    const isDrawn = input.isConnected;
    const cell = isDrawn ? null : renderedCell(view.dom, field);
    if (!cell) {
      commitCell();
      if (isDrawn) return;
      // Where the row has gone, what is typed next stands below its table, as after Escape.
      if (lostRow) view.dispatch({ selection: { anchor: lostRow.position }, filter: false });
      // Scrolled out of sight or drawn anew, the table took the focus along.
      view.focus();
      return;
    }
    const { selectionStart, selectionEnd } = input;
    const caret = [selectionStart ?? 0, selectionEnd ?? 0] as const;
    field = { ...field, cell, rendered: placeCellInput(cell, input, caret) };
  }

  function clear({ commit = true }: { readonly commit?: boolean } = {}): void {
    if (commit) commitCell();
    else cancelCell();
    const view = getView();
    if (view && selection()) giveKeys(view, null);
  }

  function leave({ commit = true }: { readonly commit?: boolean } = {}): void {
    // Whoever gives up what they typed has typed nothing.
    if (!commit && field) field.input.value = field.source;
    commitCell();
    const view = getView();
    if (view) returnKeys(view);
  }

  /** Others changed the text: the open cell stays in its row and its column. */
  function followOpenCell(open: CellField, { startState, state, changes }: ViewUpdate): void {
    if (open.lostRow) {
      const position = changes.mapPos(open.lostRow.position, -1);
      field = { ...open, lostRow: { ...open.lostRow, position } };
      return;
    }
    const change = { before: startState.doc, after: state.doc, changes };
    const moved = movedPosition(change, open);
    if (moved) {
      field = { ...open, ...moved };
      return;
    }
    const isRowThere = movedCell(change, open) !== null;
    // Without its table a cell has no place: line 0 is none.
    field = { ...open, startLine: 0, lostRow: lostRowOf(change, open, { isRowThere }) };
  }

  return {
    selection,
    select,
    clear,
    leave,
    selectedTable,
    openCell,
    typeInCell: (text) => (field !== null || openCell()) && typeText(text),
    isCellOpen: () => field !== null,
    commitCell,
    cancelCell,
    saveCell,

    edit(operation) {
      const resultOf = (selected: SelectedTable | null) =>
        selected && operation(selected.block.source, selected.range);
      if (!isEditable() || !resultOf(selectedTable())) return false;
      commitCell();
      const selected = selectedTable();
      const result = resultOf(selected);
      if (!selected || !result) return false;
      closeLiveTableToolbarMenus(selected.view.dom);
      write(selected.view, selected.block, result.source);
      return true;
    },

    showDropColumn(column) {
      dropColumn = column;
      refresh();
    },

    handleUpdate(update) {
      const { docChanged, startState, transactions, view } = update;
      if (docChanged && field && !transactions.some(isInCells)) followOpenCell(field, update);
      const [before, cells] = [selectedCells(startState), selection()];
      if (docChanged) scheduleRefresh();
      if (before === cells) return;
      if (before && !cells) {
        dropColumn = null;
        closeLiveTableToolbarMenus(view.dom);
      }
      // Somebody else has the keys now.
      if (field && (cells ? !isCell(cells, field) : !field.lostRow)) commitCell();
      refresh();
    },

    scheduleRefresh,

    destroy() {
      cancelCell();
      cancelAnimationFrame(refreshHandle);
    },
  };
}
