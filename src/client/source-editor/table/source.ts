import type { ChangeSpec, Text } from '@codemirror/state';
import {
  type MarkdownTable,
  type MarkdownTableBlock,
  markdownTableBlockAtLines,
} from '../../../content/tables/pipe-table.js';
import { minimalDocumentChange } from '../text-changes.js';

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

/** Changes only what differs in a line: what points at the rest keeps its place. */
export function tableChanges({ from, table }: LiveTableBlock, source: string): ChangeSpec[] {
  const lines = source.split('\n');
  const changes: ChangeSpec[] = [];
  let start = from;
  for (const [index, line] of table.lines.entries()) {
    const next = lines[index] ?? '';
    const { from: first, to, insert } = minimalDocumentChange(line, next);
    if (next !== line) changes.push({ from: start + first, to: start + to, insert });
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

/** The line of a row; the separator stands between the header and the others. */
export function lineOfRow({ startLine, row }: Omit<CellPosition, 'column'>): number {
  return row === 0 ? startLine : startLine + row + 1;
}

/** The row of a table's line; the separator counts to the header above it. */
export function rowOfLine(startLine: number, line: number): number {
  return Math.max(0, line - startLine - 1);
}
