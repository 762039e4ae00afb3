import type { ChangeSpec, Text } from '@codemirror/state';
import type { ViewUpdate } from '@codemirror/view';
import {
  type MarkdownTable,
  type MarkdownTableBlock,
  markdownTableBlockAtLines,
} from '../../content/tables/pipe-table.js';

/** A table of the document, found by its first line. */
export interface LiveTableBlock extends MarkdownTableBlock {
  readonly startLine: number;
  /** Where its first line starts in the document. */
  readonly from: number;
}

/** A cell by its table's first line. Row 0 is the header. */
export interface CellPosition {
  readonly startLine: number;
  readonly row: number;
  readonly column: number;
}

export function tableBlockAtLine(doc: Text, startLine: number): LiveTableBlock | null {
  if (startLine < 1 || startLine > doc.lines) return null;
  const lines: string[] = [];
  for (const line of doc.iterLines(startLine)) {
    if (!line.includes('|')) break;
    lines.push(line);
  }
  const block = markdownTableBlockAtLines(lines, 0);
  return block && { ...block, startLine, from: doc.line(startLine).from };
}

/** Changes only the lines that differ: what points at the others keeps its place. */
export function tableChanges({ from, table }: LiveTableBlock, source: string): ChangeSpec[] {
  const lines = source.split('\n');
  const changes: ChangeSpec[] = [];
  let start = from;
  for (const [index, line] of table.lines.entries()) {
    const insert = lines[index] ?? '';
    if (insert !== line) changes.push({ from: start, to: start + line.length, insert });
    start += line.length + 1;
  }
  return changes;
}

/** The cell some steps further, row by row, or null beyond the table's ends. */
export function adjacentCell(
  { rowCount, columnCount }: MarkdownTable,
  { startLine, row, column }: CellPosition,
  steps: number,
): CellPosition | null {
  const index = row * columnCount + column + steps;
  if (index < 0 || index >= rowCount * columnCount) return null;
  return { startLine, row: Math.floor(index / columnCount), column: index % columnCount };
}

function movedLine({ startState, state, changes }: ViewUpdate, line: number): number {
  if (line > startState.doc.lines) return line;
  // A line's end: text that comes in above a line can share the line's beginning.
  return state.doc.lineAt(changes.mapPos(startState.doc.line(line).to, -1)).number;
}

/** Where a cell is after an update: lines may have come or gone above it. */
export function movedCell<Cell extends Omit<CellPosition, 'column'>>(
  update: ViewUpdate,
  cell: Cell,
): Cell {
  const startLine = movedLine(update, cell.startLine);
  if (cell.row === 0) return { ...cell, startLine };
  // The separator stands between the header and the first row.
  const line = movedLine(update, cell.startLine + cell.row + 1);
  return { ...cell, startLine, row: Math.max(0, line - startLine - 1) };
}
