// More than this holds up the server and, after it, the page. The source keeps the rest.
import { textElement } from './markup.js';
import type { MdxTranslator } from './messages.js';
import type { Row } from './rows.js';

/** Entries of a list, nodes and edges of a diagram, columns of a chart. */
export const MAX_ITEMS = 5_000;
export const MAX_COLUMNS = 1_000;
export const MAX_SERIES = 40;
export const MAX_LABEL_LENGTH = 300;
const MAX_CELLS = 200_000;

/** Each mark of a chart names the values of all series at its place. */
export function maxChartRows(seriesCount: number): number {
  return Math.min(MAX_ITEMS, Math.floor(MAX_CELLS / seriesCount ** 2));
}

/** The names of all columns, and how many rows of that width a table can show. */
export function tableExtent(
  rows: readonly Row[],
  named: readonly string[],
): { readonly columns: readonly string[]; readonly rowCount: number } {
  const columns = new Set(named);
  let rowCount = 0;
  for (const row of rows) {
    if (named.length === 0) for (const name of row.keys()) columns.add(name);
    if (rowCount > 0 && (rowCount + 1) * Math.min(columns.size, MAX_COLUMNS) > MAX_CELLS) break;
    rowCount += 1;
  }
  return { columns: [...columns], rowCount };
}

/** The sentence that stands for what is left out. */
export function restNote(hasRest: boolean, translate: MdxTranslator): string {
  return hasRest ? textElement('p', 'mdx-rest-note', translate('component.rest')) : '';
}
