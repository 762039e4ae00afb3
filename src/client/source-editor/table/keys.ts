import { isMovingKey, isWritingKey } from '../key-owner.js';
import type { LiveTableSelection } from '../live-context.js';
import { emptyCells } from './clipboard.js';
import type { TableEditing } from './editing.js';
import { renderedCell } from './preview.js';

const ARROWS: ReadonlyMap<string, readonly [rows: number, columns: number]> = new Map([
  ['ArrowUp', [-1, 0]],
  ['ArrowDown', [1, 0]],
  ['ArrowLeft', [0, -1]],
  ['ArrowRight', [0, 1]],
]);

/** How far a key leads from a cell; undefined for one that leads out of the table, or nowhere. */
function stepOf(
  root: HTMLElement,
  { startLine, focusRow: row, focusColumn: column }: LiveTableSelection,
  key: string,
): readonly [rows: number, columns: number] | undefined {
  if (key === 'Home') return [0, -column];
  const cell = renderedCell(root, { startLine, row, column });
  if (key === 'End') return [0, (cell?.parentElement?.children.length ?? 1) - 1 - column];
  const arrow = ARROWS.get(key);
  // In Arabic and Hebrew the next column is the one to the left.
  const isFromRight = cell && getComputedStyle(cell).direction === 'rtl';
  return arrow && isFromRight ? [arrow[0], -arrow[1]] : arrow;
}

/** The selection with its focus on another cell, or null beyond the table's edge. */
function movedSelection(
  root: HTMLElement,
  { startLine, anchorRow, anchorColumn, focusRow, focusColumn }: LiveTableSelection,
  [rows, columns]: readonly [rows: number, columns: number],
  isExtended: boolean,
): LiveTableSelection | null {
  const row = focusRow + rows;
  const column = focusColumn + columns;
  const cell = renderedCell(root, { startLine, row, column });
  cell?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  return (
    cell && {
      startLine,
      anchorRow: isExtended ? anchorRow : row,
      anchorColumn: isExtended ? anchorColumn : column,
      focusRow: row,
      focusColumn: column,
    }
  );
}

/**
 * Keys while cells are selected and none is open. They belong to the cells, never to the text around
 * the cursor, which may be far away. True when the key was meant for the cells.
 */
export function pressKeyOnCells(
  editing: TableEditing,
  root: HTMLElement,
  selection: LiveTableSelection,
  event: KeyboardEvent,
): boolean {
  const { key, shiftKey } = event;
  if (isWritingKey(event)) {
    // The field that opens takes the key itself.
    if (!editing.openCell()) event.preventDefault();
    return true;
  }
  const isShortcut = event.ctrlKey || event.metaKey || event.altKey;
  const step = stepOf(root, selection, key);
  // Who moves further goes on from the table.
  if (isMovingKey(event) && (isShortcut || !step)) editing.leave();
  if (isShortcut) return false;

  if (step) {
    const moved = movedSelection(root, selection, step, shiftKey);
    if (moved) editing.select(moved);
  } else if (key === 'Tab') {
    if (editing.openCell()) editing.commitCell({ move: shiftKey ? -1 : 1 });
  } else if (key === 'Enter') {
    editing.openCell();
  } else if (key === 'Backspace' || key === 'Delete') {
    editing.edit(emptyCells);
  } else {
    return false;
  }
  event.preventDefault();
  return true;
}
