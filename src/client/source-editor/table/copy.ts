import type { Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';

/** The selected cells as spreadsheets take them. */
function selectedCellText(root: HTMLElement): string {
  return Array.from(root.querySelectorAll('.cm-live-table tr'), (row) =>
    Array.from(row.querySelectorAll<HTMLElement>('.is-selected'), ({ innerText }) =>
      innerText.replace(/\s+/g, ' ').trim(),
    ),
  )
    .filter((cells) => cells.length > 0)
    .map((cells) => cells.join('\t'))
    .join('\n');
}

function copyCells({ clipboardData }: ClipboardEvent, view: EditorView): boolean {
  if (!clipboardData || !view.dom.hasAttribute('data-live-cells-selected')) return false;
  clipboardData.setData('text/plain', selectedCellText(view.dom));
  return true;
}

/** Copies selected cells, where the editor would take the line with the cursor. */
export const selectedCellsAreCopied: Extension = EditorView.domEventHandlers({
  copy: copyCells,
  cut: copyCells,
});
