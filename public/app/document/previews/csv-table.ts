import { visualLength } from '../../../../src/content/tables/column-layout.js';
import { parseDelimitedRecords } from '../../../../src/content/delimited-data.js';
import { createElement } from '../../core/create-element.js';
import { t } from '../../core/start-values.js';
import { fillAsNeeded } from './late-content.js';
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
    table.classList.add('is-large');
    table.style.setProperty('--columns', columnWidths(records));
    const rowsOfPart = Math.ceil((CELLS_OF_PART * rows.length) / cells);
    table.style.setProperty('--rows-of-part', String(rowsOfPart));
    fillAsNeeded(table, Math.ceil(rows.length / rowsOfPart), (part) =>
      bodyElement(rows.slice(part * rowsOfPart, (part + 1) * rowsOfPart)),
    );
  }
  return createElement('section', 'file-preview-table', {}, [
    createElement('div', 'table-scroll', {}, [table]),
  ]);
}
