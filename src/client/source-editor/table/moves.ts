import type { ChangeSet, Text, Transaction } from '@codemirror/state';
import { findLine } from '../../../../public/found-lines.js';
import { parseMarkdownTableRow } from '../../../content/tables/pipe-table.js';
import type { LiveTableSelection } from '../live-context.js';
import { stretchOfChanges } from '../text-changes.js';
import { type CellPosition, lineOfRow, rowOfLine, tableBlockAtLine } from './source.js';

export interface TextChange {
  readonly before: Text;
  readonly after: Text;
  readonly changes: ChangeSet;
}

export const textChange = ({ startState, newDoc, changes }: Transaction): TextChange => ({
  before: startState.doc,
  after: newDoc,
  changes,
});

const cellsOf = (line: string) =>
  (parseMarkdownTableRow(line)?.cells ?? []).map(({ content }) => content).filter(Boolean);

/** Finds a row by what no other one has in its cells, whatever others made of the rest. */
function rowWithOwnCells(
  before: readonly string[],
  after: readonly string[],
  row: number,
): number | null {
  const others = new Set(before.toSpliced(row, 1).flatMap(cellsOf));
  const own = new Set(cellsOf(before[row] ?? '').filter((cell) => !others.has(cell)));
  const isOwn = (line: string) => cellsOf(line).some((cell) => own.has(cell));
  const found = after.findIndex(isOwn);
  return found >= 0 && found === after.findLastIndex(isOwn) ? found : null;
}

function movedLine({ before, after, changes }: TextChange, number: number): number | null {
  const line = before.line(number);
  const inPlace = after.lineAt(changes.mapPos(line.to, -1)).number;
  if (!changes.touchesRange(line.from, line.to)) return inPlace;
  const [lines, newLines] = [before.toJSON(), after.toJSON()];
  const row = rowWithOwnCells(lines, newLines, number - 1);
  if (row !== null) return row + 1;

  let isRewrittenWithOthers = false;
  changes.iterChangedRanges((from, to) => {
    const isTouched = from <= line.to && to >= line.from;
    isRewrittenWithOthers ||= isTouched && (from < line.from || to > line.to);
  });
  if (!isRewrittenWithOthers) return inPlace;
  const found = findLine(lines, newLines, number - 1).line;
  return found === null ? null : found + 1;
}

/** The first line of the table that a line belongs to. */
export function tableStart(doc: Text, line: number): number | null {
  let start = line;
  while (start > 1 && doc.line(start - 1).text.includes('|')) start -= 1;
  while (start <= line) {
    const table = tableBlockAtLine(doc, start);
    if (table && start + table.endIndex >= line) return start;
    start += 1 + (table?.endIndex ?? 0);
  }
  return null;
}

/** Where a cell is after a change, or null when its table is gone. */
export function movedCell<Cell extends Omit<CellPosition, 'column'>>(
  change: TextChange,
  cell: Cell,
): Cell | null {
  const number = lineOfRow(cell);
  if (number > change.before.lines) return null;
  const line = movedLine(change, number);
  const startLine = line && tableStart(change.after, line);
  return !startLine ? null : { ...cell, startLine, row: rowOfLine(startLine, line) };
}

function columnNames(doc: Text, startLine: number): readonly string[] {
  const header = tableBlockAtLine(doc, startLine)?.table.visualRows[0];
  return header?.cells.map(({ content }) => content) ?? [];
}

/** Which column a cell's column is after a change of the table, or null when it is gone. */
function movedColumn(
  { before, after }: TextChange,
  { startLine, column }: CellPosition,
  newStartLine: number,
): number | null {
  const names = columnNames(before, startLine);
  const newNames = columnNames(after, newStartLine);
  const name = names[column] ?? '';
  if (newNames[column] === name) return column;
  const isUnique = names.indexOf(name) === names.lastIndexOf(name);
  const moved = isUnique ? newNames.indexOf(name) : -1;
  if (moved >= 0) return moved;
  return newNames.length === names.length ? column : null;
}

/** Where a cell is after a change, or null when its table or its column is gone. */
export function movedPosition(change: TextChange, cell: CellPosition): CellPosition | null {
  const moved = movedCell(change, cell);
  const column = moved && movedColumn(change, cell, moved.startLine);
  return moved && column !== null ? { ...moved, column } : null;
}

/** What is written into cells moves none of them, unless a row comes or goes. */
export const isInCells = (transaction: Transaction): boolean =>
  transaction.isUserEvent('table') && transaction.startState.doc.lines === transaction.newDoc.lines;

export function movedSelection(
  transaction: Transaction,
  selection: LiveTableSelection,
): LiveTableSelection | null {
  if (isInCells(transaction)) return selection;
  const change = textChange(transaction);
  const { startLine, anchorRow, anchorColumn, focusRow, focusColumn } = selection;
  const anchor = movedPosition(change, { startLine, row: anchorRow, column: anchorColumn });
  const focus = movedPosition(change, { startLine, row: focusRow, column: focusColumn });
  return (
    anchor &&
    focus && {
      startLine: anchor.startLine,
      anchorRow: anchor.row,
      anchorColumn: anchor.column,
      focusRow: focus.row,
      focusColumn: focus.column,
    }
  );
}

/** The cells in which a change wrote, and nowhere else; null for any other one. */
export function changedCells({ before, after, changes }: TextChange): LiveTableSelection | null {
  const { afterStart: from, afterEnd: to } = stretchOfChanges(changes);
  const startLine = tableStart(after, after.lineAt(from).number);
  if (startLine === null) return null;
  const [old, table] = [before, after].map((doc) => tableBlockAtLine(doc, startLine)?.table);
  const isSameTable =
    old?.rowCount === table?.rowCount &&
    old?.columnCount === table?.columnCount &&
    after.lineAt(to).number < startLine + (table?.lines.length ?? 0);
  if (!old || !table || !isSameTable) return null;
  // An alignment shows in all cells of its column.
  const isChanged = (row: number, column: number) =>
    old.alignments[column] !== table.alignments[column] ||
    old.visualRows[row]?.cells[column]?.content !== table.visualRows[row]?.cells[column]?.content;
  const cells = table.visualRows.flatMap(({ cells: ofRow }, row) =>
    ofRow.map((_cell, column) => [row, column] as const).filter((cell) => isChanged(...cell)),
  );
  const [rows, columns] = [cells.map(([row]) => row), cells.map(([, column]) => column)];
  if (cells.length === 0) return null;
  return {
    startLine,
    anchorRow: Math.min(...rows),
    anchorColumn: Math.min(...columns),
    focusRow: Math.max(...rows),
    focusColumn: Math.max(...columns),
  };
}
