import type { Text } from '@codemirror/state';
import { markdownTableSelectionFormatState } from '../../../content/tables/pipe-table-editing.js';
import {
  type MarkdownTableSelection,
  normalizeMarkdownTableSelection,
} from '../../../content/tables/pipe-table.js';
import { positionFloatingControl } from '../floating-control.js';
import type { LiveTableSelection } from '../live-context.js';
import { previewAtLine } from './preview.js';
import { tableBlockAtLine } from './source.js';
import { updateLiveTableToolbar } from './toolbar.js';

const TOOLBAR_GAP = 14;
const TOOLBAR = '.cm-live-table-format-toolbar';
const COLUMN_HANDLE = '.cm-live-table-column-handle';

/** Cells of one column, which can be dragged to another place. */
export function isVerticalTableColumnSelection(
  selection: Pick<MarkdownTableSelection, 'minRow' | 'maxRow' | 'minColumn' | 'maxColumn'> | null,
): boolean {
  return (
    selection !== null &&
    selection.minColumn === selection.maxColumn &&
    selection.minRow < selection.maxRow
  );
}

interface TableSelectionLook {
  readonly selection: LiveTableSelection | null;
  /** Where a dragged column would go. */
  readonly dropColumn: number | null;
  readonly isEditable: boolean;
}

function hideTableSelection(root: HTMLElement): void {
  for (const cell of root.querySelectorAll('.cm-live-table [aria-selected="true"]')) {
    cell.setAttribute('aria-selected', 'false');
    cell.classList.remove('is-selected');
  }
  for (const cell of root.querySelectorAll('.is-column-drop-target')) {
    cell.classList.remove('is-column-drop-target');
  }
  for (const control of root.querySelectorAll<HTMLElement>(`${TOOLBAR}, ${COLUMN_HANDLE}`)) {
    control.hidden = true;
    control.classList.remove('is-dragging');
  }
}

/** Marks the selected cells and brings the tools to them. */
export function showTableSelection(
  root: HTMLElement,
  doc: Text,
  { selection, dropColumn, isEditable }: TableSelectionLook,
): void {
  hideTableSelection(root);
  const block = selection && tableBlockAtLine(doc, selection.startLine);
  const range = normalizeMarkdownTableSelection(selection, block?.table);
  const preview = selection && previewAtLine(root, selection.startLine);
  if (!block || !range || !preview) return;

  const table = preview.querySelector<HTMLTableElement>('.cm-live-table');
  const rows = Array.from(table?.rows ?? []);
  for (const row of rows.slice(range.minRow, range.maxRow + 1)) {
    for (const cell of Array.from(row.cells).slice(range.minColumn, range.maxColumn + 1)) {
      cell.classList.add('is-selected');
      cell.setAttribute('aria-selected', 'true');
    }
  }
  if (dropColumn !== null) {
    for (const row of rows) row.cells[dropColumn]?.classList.add('is-column-drop-target');
  }
  if (!isEditable) return;

  const toolbar = preview.querySelector<HTMLElement>(TOOLBAR);
  // The visible part of a wide table.
  const area = table?.closest('.table-scroll');
  const state = markdownTableSelectionFormatState(block.source, range);
  if (toolbar && area && state) {
    updateLiveTableToolbar(toolbar, state);
    positionFloatingControl(toolbar, area.getBoundingClientRect(), {
      placement: 'table-top',
      offset: TOOLBAR_GAP,
    });
  }

  const handle = preview.querySelector<HTMLElement>(COLUMN_HANDLE);
  const header = rows[0]?.cells[range.minColumn];
  if (handle && header && isVerticalTableColumnSelection(range)) {
    handle.dataset['liveTableColumn'] = String(range.minColumn);
    handle.classList.toggle('is-dragging', dropColumn !== null);
    positionFloatingControl(handle, header.getBoundingClientRect(), { placement: 'edge' });
  }
}
