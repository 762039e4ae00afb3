import type { ChangeSet, Text } from '@codemirror/state';
import { type CellPosition, lineOfRow, rowOfLine, tableBlockAtLine } from './live-table-source.js';

interface TextChange {
  readonly before: Text;
  readonly after: Text;
  readonly changes: ChangeSet;
}

function movedLine({ before, after, changes }: TextChange, number: number): number {
  const line = before.line(number);
  // The end: text that comes in above a line can begin as the line does.
  let moved = after.lineAt(changes.mapPos(line.to, -1)).number;
  changes.iterChangedRanges((fromA, toA, fromB, toB) => {
    if (fromA >= line.from || toA <= line.to) return;
    // Replaced along with its surroundings, the line can only be known by its text.
    const last = after.lineAt(toB).number;
    for (let candidate = after.lineAt(fromB).number; candidate <= last; candidate += 1) {
      if (after.line(candidate).text !== line.text) continue;
      moved = candidate;
      return;
    }
  });
  return moved;
}

/** The first line of the table that a line belongs to. */
function tableStart(doc: Text, line: number): number | null {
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
  const startLine = tableStart(change.after, line);
  return startLine === null ? null : { ...cell, startLine, row: rowOfLine(startLine, line) };
}
