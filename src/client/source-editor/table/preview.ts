import { parseMarkdownTable } from '../../../content/tables/pipe-table.js';
import { closestElement } from '../closest-element.js';
import type { TableTranslator } from './messages.js';
import type { CellPosition } from './source.js';
import { createLiveTableColumnHandle, createLiveTableToolbar } from './toolbar.js';

const PREVIEW_CLASS = 'cm-live-block-preview-table';

/** A rendered cell with its place in the document. */
interface RenderedCell extends CellPosition {
  readonly cell: HTMLElement;
}

/**
 * Marks the rendered cells with their rows and columns and adds the tools. A table that was rendered
 * with other rows or columns than its source has stays a plain preview.
 */
export function prepareLiveTablePreview(
  container: HTMLElement,
  { source }: { readonly source: string },
  translate: TableTranslator,
): boolean {
  const table = parseMarkdownTable(source);
  const rendered = container.querySelector<HTMLTableElement>('.table-card table');
  const isComplete =
    table &&
    rendered?.rows.length === table.rowCount &&
    Array.from(rendered.rows).every((row) => row.cells.length === table.columnCount);
  if (!isComplete) return false;

  container.classList.add(PREVIEW_CLASS);
  rendered.classList.add('cm-live-table');
  for (const [rowIndex, row] of Array.from(rendered.rows).entries()) {
    for (const [column, cell] of Array.from(row.cells).entries()) {
      cell.dataset['liveTableCell'] = 'true';
      cell.dataset['liveTableRow'] = String(rowIndex);
      cell.dataset['liveTableColumn'] = String(column);
      cell.setAttribute('aria-selected', 'false');
    }
  }
  container.append(createLiveTableToolbar(translate), createLiveTableColumnHandle(translate));
  return true;
}

export function previewAtLine(root: ParentNode, startLine: number): HTMLElement | null {
  return root.querySelector(`.${PREVIEW_CLASS}[data-live-block-start="${startLine}"]`);
}

/** The cell around an event's target. */
export function cellInfo(target: EventTarget | null): RenderedCell | null {
  const cell = closestElement(target, '[data-live-table-cell="true"]');
  const preview = closestElement(cell, `.${PREVIEW_CLASS}`);
  if (!cell || !preview) return null;
  const startLine = Number(preview.dataset['liveBlockStart'] ?? NaN);
  const row = Number(cell.dataset['liveTableRow'] ?? NaN);
  const column = Number(cell.dataset['liveTableColumn'] ?? NaN);
  return [startLine, row, column].every(Number.isInteger) ? { cell, startLine, row, column } : null;
}

export function renderedCell(root: ParentNode, position: CellPosition): HTMLElement | null {
  const { startLine, row, column } = position;
  const selector = `[data-live-table-row="${row}"][data-live-table-column="${column}"]`;
  return previewAtLine(root, startLine)?.querySelector<HTMLElement>(selector) ?? null;
}

/** The column whose header is nearest to a place in the viewport. */
export function nearestHeaderColumn(
  root: ParentNode,
  startLine: number,
  clientX: number,
): number | null {
  const headers = previewAtLine(root, startLine)?.querySelectorAll('[data-live-table-row="0"]');
  let nearest: number | null = null;
  let smallest = Infinity;
  for (const [column, header] of Array.from(headers ?? []).entries()) {
    const { left, width } = header.getBoundingClientRect();
    const distance = Math.abs(left + width / 2 - clientX);
    if (distance >= smallest) continue;
    nearest = column;
    smallest = distance;
  }
  return nearest;
}
