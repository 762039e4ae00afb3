import { escapeText } from '../html-escape.js';
import { hasLongWord, TABLE_CARD_CLOSE, tableCardOpen } from '../tables/table-card.js';
import { tableComplexityAttributes } from '../tables/table-complexity.js';
import { tableLayoutAttributes } from '../tables/table-layout.js';
import { MAX_COLUMNS, restNote, tableExtent } from './bounds.js';
import { textElement } from './markup.js';
import type { MdxTranslator } from './messages.js';
import { listAttribute, type Row } from './rows.js';
import type { MdxLiteAttributes } from './syntax.js';

function rowHtml(tag: 'th' | 'td', texts: readonly string[]): string {
  const cells = texts.map(
    (text) =>
      `<${tag}${hasLongWord(text) ? ' class="may-break"' : ''}>${escapeText(text)}</${tag}>`,
  );
  return `<tr>${cells.join('')}</tr>`;
}

export function renderDataTableRows(
  allRows: readonly Row[],
  attributes: MdxLiteAttributes,
  translate: MdxTranslator,
  columnLabels: ReadonlyMap<string, string> = new Map(),
): string {
  const extent = tableExtent(allRows, listAttribute(attributes.columns));
  const rows = allRows.slice(0, extent.rowCount);
  const columns = extent.columns.slice(0, MAX_COLUMNS);
  if (rows.length === 0 || columns.length === 0) {
    throw new Error('DataTable requires CSV, JSON, or a Markdown table.');
  }
  const headers = columns.map((column) => columnLabels.get(column) || column);
  const cells = rows.map((row) => columns.map((column) => row.get(column)?.text ?? ''));

  const complexity = tableComplexityAttributes({
    rows,
    columns,
    cells: cells.flat(),
    overrides: attributes,
  });
  const layout = tableLayoutAttributes({
    columnNames: headers,
    cellsByColumn: headers.map((header, index) => [
      header,
      ...cells.map((row) => row[index] ?? ''),
    ]),
  });
  return (
    '<div class="mdx-component mdx-data-table" data-mdx-component="DataTable">' +
    tableCardOpen(complexity, layout, translate.locale) +
    textElement('caption', '', attributes.title) +
    `<thead>${rowHtml('th', headers)}</thead>` +
    `<tbody>${cells.map((row) => rowHtml('td', row)).join('')}</tbody>` +
    TABLE_CARD_CLOSE +
    restNote(rows.length < allRows.length || columns.length < extent.columns.length, translate) +
    '</div>'
  );
}
