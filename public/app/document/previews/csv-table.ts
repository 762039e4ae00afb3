import { parseDelimitedRecords } from '../../../../src/content/delimited-data.js';
import { visualLength } from '../../../../src/content/tables/column-layout.js';
import { createElement } from '../../../create-element.js';
import { hunksBetween } from '../../../hunks.js';
import { t } from '../../core/start-values.js';
import { fillAsNeeded, fillFurther } from './late-content.js';
import { readonlyMessage } from './messages.js';

type Row = readonly string[];

/** To fit its columns, the browser lays out all cells of a table again whenever a row comes. */
const MOST_FITTED_CELLS = 5000;
const CELLS_OF_PART = 1000;
const WIDEST_COLUMN_EM = 28;

function rowElement(cells: Row, tag: 'th' | 'td'): HTMLElement {
  return createElement(
    'tr',
    '',
    {},
    cells.map((cell) => createElement(tag, '', {}, [cell])),
  );
}

function bodyElement(rows: readonly Row[]): HTMLElement {
  return createElement(
    'tbody',
    '',
    {},
    rows.map((row) => rowElement(row, 'td')),
  );
}

/** Columns as wide as their longest text, with some room for capitals. */
function columnWidths(rows: readonly Row[]): string {
  const widths: number[] = [];
  for (const row of rows) {
    for (const [column, cell] of row.entries()) {
      widths[column] = Math.max(widths[column] ?? 0, visualLength(cell));
    }
  }
  return widths
    .map((width) => `${Math.min(1.15 * width + 2.5, WIDEST_COLUMN_EM).toFixed(1)}em`)
    .join(' ');
}

interface LargeTable {
  records: readonly Row[];
  /** How many of them have their rows in the page. */
  made: number;
}

const largeTables = new WeakMap<Element, LargeTable>();

function fillLargeTable(
  table: HTMLTableElement,
  records: readonly Row[],
  rowsOfPart: number,
): void {
  const content: LargeTable = { records, made: 1 };
  largeTables.set(table, content);
  table.classList.add('is-large');
  table.style.setProperty('--columns', columnWidths(records));
  fillAsNeeded(table, () => {
    const part = content.records.slice(content.made, content.made + rowsOfPart);
    content.made += part.length;
    if (part.length === 0) return undefined;
    const body = bodyElement(part);
    body.style.setProperty('--rows', String(part.length));
    return body;
  });
}

/**
 * Gives a large table that is shown the rows of the next one, and keeps those that it has: a file that
 * grows is written every few seconds. Answers false when the next one has to take its place.
 */
export function rewriteShownTable(shown: Element | null, next: Element): boolean {
  const [table, nextTable] = [shown, next].map((preview) => preview?.querySelector('table'));
  const content = table && largeTables.get(table);
  const nextContent = nextTable && largeTables.get(nextTable);
  if (!content || !nextContent) return false;
  const [before, after] = [content, nextContent].map(({ records }) =>
    records.map((cells) => cells.join('\0')),
  );
  const changes = hunksBetween(before ?? [], after ?? []).filter(
    ({ beforeStart }) => beforeStart < content.made,
  );
  const isSmall = changes.every(
    ({ beforeStart, afterStart, afterEnd }) =>
      beforeStart > 0 && afterEnd - afterStart < CELLS_OF_PART,
  );
  if (!isSmall) return false;

  const rows = [...table.rows];
  for (const { beforeStart, beforeEnd, afterStart, afterEnd } of changes) {
    const newRows = nextContent.records
      .slice(afterStart, afterEnd)
      .map((record) => rowElement(record, 'td'));
    const oldRows = rows.slice(beforeStart, beforeEnd);
    rows[beforeStart]?.before(...newRows);
    for (const row of oldRows) row.remove();
    content.made += newRows.length - oldRows.length;
  }
  for (const part of table.querySelectorAll('tbody:empty')) part.remove();
  content.records = nextContent.records;
  const columns = nextTable.style.getPropertyValue('--columns');
  // All cells would get their styles anew.
  if (columns !== table.style.getPropertyValue('--columns')) {
    table.style.setProperty('--columns', columns);
  }
  fillFurther(table);
  return true;
}

export function csvPreview(text: string): HTMLElement {
  const records = parseDelimitedRecords(text, ',', { lenient: true });
  const [header, ...rows] = records;
  if (!header) return readonlyMessage(t('csv.emptyTitle'), t('csv.emptyDetail'));
  const table = createElement('table', '', {}, [
    createElement('thead', '', {}, [rowElement(header, 'th')]),
  ]);
  const cells = rows.reduce((sum, { length }) => sum + length, 0);
  if (cells <= MOST_FITTED_CELLS) {
    table.append(bodyElement(rows));
  } else {
    fillLargeTable(table, records, Math.ceil((CELLS_OF_PART * rows.length) / cells));
  }
  return createElement('section', 'file-preview-table', {}, [
    createElement('div', 'table-scroll', {}, [table]),
  ]);
}
