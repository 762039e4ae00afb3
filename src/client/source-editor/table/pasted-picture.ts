import { EditorSelection, type Text } from '@codemirror/state';
import { cellSourceFromText } from '../../../content/tables/cell-text.js';
import { replaceMarkdownTableCell } from '../../../content/tables/pipe-table-editing.js';
import { askForPlace } from '../late-insertion.js';
import type { TableEditing } from './editing.js';
import { tableStart } from './moves.js';
import { rowOfLine, tableBlockAtLine, tableChanges } from './source.js';

/** The cell around a place in the text; null where there is none any more. */
function cellAt(doc: Text, place: number) {
  const { number, from } = doc.lineAt(place);
  const startLine = tableStart(doc, number);
  const block = startLine && tableBlockAtLine(doc, startLine);
  if (!block) return null;
  const row = rowOfLine(startLine, number);
  const cell = block.table.visualRows[row]?.cells.find(({ to }) => place - from <= to);
  return cell ? { block, row, column: cell.column, content: cell.content } : null;
}

/** A picture stands behind the words of its cell as soon as the page has stored it. */
export async function pastePicture(
  editing: TableEditing,
  store: () => Promise<string> | string,
): Promise<void> {
  editing.commitCell();
  const { view, block, range } = editing.selectedTable() ?? {};
  const row = range && block?.table.visualRows[range.minRow];
  const selected = row?.cells[range?.minColumn ?? 0];
  if (!view || view.state.readOnly || !block || !row || !selected) return;
  const line = view.state.doc.line(block.startLine + row.lineIndex);
  const start = EditorSelection.single(line.from + selected.from);
  const { answer, place } = (await askForPlace(view, start, store)) ?? {};
  const cell = place && cellAt(view.state.doc, place.main.head);
  if (!answer || !cell) return;
  const content = `${cell.content} ${cellSourceFromText(answer)}`.trim();
  const edit = replaceMarkdownTableCell(cell.block.source, cell.row, cell.column, content);
  if (!edit) return;
  view.dispatch({ changes: tableChanges(cell.block, edit.source), userEvent: 'table' });
}
