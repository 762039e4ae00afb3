import { ChangeSet, type Text } from '@codemirror/state';
import type { TextRange } from '../../../types/source-lines.js';
import type { TextReplacement } from '../text-changes.js';
import { tableStart, type TextChange } from './moves.js';
import { type CellPosition, lineOfRow, rowOfLine, tableBlockAtLine } from './source.js';

export type RowPosition = Omit<CellPosition, 'column'>;

/** A row that somebody else deleted, or a column of it, while a text was being typed into it. */
export interface LostRow {
  /** Empty when the row itself is still there. */
  readonly source: string;
  /** Where the row was. */
  readonly position: number;
}

export function lostRowOf(
  { before, changes }: TextChange,
  row: RowPosition,
  { isRowThere }: { readonly isRowThere: boolean },
): LostRow {
  const { text, from } = before.line(lineOfRow(row));
  return { source: isRowThere ? '' : text, position: changes.mapPos(from, -1) };
}

/** Puts a row back to where it was; null where that would not help: its table or its column is gone. */
export function returnRow(
  doc: Text,
  { source, position }: LostRow,
): (RowPosition & { readonly changes: TextReplacement }) | null {
  if (source === '') return null;
  const { from, to, number } = doc.lineAt(position);
  const isBehind = from < to && position === to;
  const changes = isBehind
    ? { from: to, to, insert: `\n${source}` }
    : { from, to: from, insert: `${source}\n` };
  const line = isBehind ? number + 1 : number;
  const startLine = tableStart(ChangeSet.of(changes, doc.length).apply(doc), line);
  const row = startLine === null ? 0 : rowOfLine(startLine, line);
  return startLine === null || row === 0 ? null : { changes, startLine, row };
}

/** The line of a row that only came back for typed words, while it has none: it goes without them. */
export function returnedRowOf(
  doc: Text,
  { returnedRow, ...row }: RowPosition & { readonly returnedRow?: string },
): TextRange | null {
  const { from, to, text } = doc.line(lineOfRow(row));
  return text === returnedRow ? { from: from - 1, to } : null;
}

/** Gives what was typed into a lost row a paragraph of its own, where the row was. */
export function paragraphAtLostRow(
  doc: Text,
  { position }: LostRow,
  text: string,
): TextReplacement {
  const isBlank = (number: number) =>
    number < 1 || number > doc.lines || doc.line(number).text.trim() === '';
  let { number } = doc.lineAt(position);
  const startLine = tableStart(doc, number);
  const table = startLine && tableBlockAtLine(doc, startLine);
  if (table) number = startLine + table.endIndex;
  else if (number > 1 && isBlank(number - 1)) number -= 1;

  const { to } = doc.line(number);
  const before = isBlank(number) ? (isBlank(number - 1) ? '' : '\n') : '\n\n';
  const after = isBlank(number + 1) ? '' : '\n';
  return { from: to, to, insert: before + text + after };
}
