import type { Translator } from '../../../public/i18n.js';
import { escapeText } from '../html-escape.js';
import { TABLE_CARD_CLOSE, tableCardOpen } from '../tables/table-card.js';
import { tableComplexityAttributes } from '../tables/table-complexity.js';
import { tableLayoutAttributes } from '../tables/table-layout.js';
import { textElement } from './markup.js';
import { listAttribute, type Row } from './rows.js';
import type { MdxLiteAttributes } from './syntax.js';

function rowHtml(tag: 'th' | 'td', texts: readonly string[]): string {
  return `<tr>${texts.map((text) => `<${tag}>${escapeText(text)}</${tag}>`).join('')}</tr>`;
}

export function renderDataTableRows(
  rows: readonly Row[],
  attributes: MdxLiteAttributes,
  translate: Translator,
  columnLabels: ReadonlyMap<string, string> = new Map(),
): string {
  const named = listAttribute(attributes.columns);
  const columns = named.length > 0 ? named : [...new Set(rows.flatMap((row) => [...row.keys()]))];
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
    `${TABLE_CARD_CLOSE}</div>`
  );
}
