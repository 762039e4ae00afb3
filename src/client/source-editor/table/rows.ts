import type { Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { rowOfLine } from './source.js';

/** The row of a drawn table that a line of the document became. */
export function rowAtLine(view: EditorView, line: number): HTMLTableRowElement | null {
  for (const table of view.dom.querySelectorAll<HTMLTableElement>('.cm-live-table')) {
    const preview = table.closest<HTMLElement>('[data-live-block-start]');
    const startLine = Number(preview?.dataset['liveBlockStart']);
    const endLine = Number(preview?.dataset['liveBlockEnd']);
    if (startLine <= line && line <= endLine) return table.rows[rowOfLine(startLine, line)] ?? null;
  }
  return null;
}

/** Brings the row of a table into sight where the editor would only look for the table. */
export const tableRowsInSight: Extension = EditorView.scrollHandler.of((view, { head }, { y }) => {
  const { doc } = view.state;
  const row = rowAtLine(view, doc.lineAt(head).number);
  // The first row is looked for by its place, as lines are, and so is the room below the last one.
  const isLine = (y === 'start' && row?.rowIndex === 0) || head === doc.length;
  if (!row || isLine) return false;
  row.scrollIntoView({ block: y, inline: 'nearest' });
  return true;
});
