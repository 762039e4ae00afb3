import { createTranslator, type LanguageTag, messageCatalog } from '../../../public/i18n.js';
import { escapeAttribute, escapeText } from '../html-escape.js';
import type { TableComplexityAttributes } from './table-complexity.js';
import type { TableLayout } from './table-layout.js';

const TABLE_MESSAGES = messageCatalog({
  'table.filter': ['Filter current table', '筛选当前表格'],
  'table.freezeFirstColumn': ['Freeze first column', '冻结首列'],
  'table.copyCsv': ['Copy CSV', '复制 CSV'],
});

/** Addresses and the like: only these may break anywhere when a table gets narrow. */
export const hasLongWord = (text: string): boolean => /\S{22}/.test(text);

export function tableLayoutStyleString({ preferredWidth, minWidth }: TableLayout): string {
  return `--table-preferred-width: ${preferredWidth}px; --table-min-width: ${minWidth}px;`;
}

function layoutAttributes(layout: TableLayout): string {
  return `data-table-layout="${layout.mode}" style="${tableLayoutStyleString(layout)}"`;
}

export function tableCardAttributeString(
  { complexity, stickyHeader, toolbar }: TableComplexityAttributes,
  layout: TableLayout | null = null,
): string {
  return [
    `class="table-card is-${complexity}-table${stickyHeader ? ' is-sticky-header' : ''}"`,
    ...(toolbar ? ['data-enhanced-table'] : []),
    `data-table-complexity="${complexity}"`,
    ...(layout ? [layoutAttributes(layout)] : []),
  ].join(' ');
}

export function tableScrollAttributeString(layout: TableLayout): string {
  return `class="table-scroll" ${layoutAttributes(layout)}`;
}

export function renderTableToolbar(
  { toolbar, search, freezeFirstColumn, copyCsv }: TableComplexityAttributes,
  { locale }: { readonly locale?: LanguageTag } = {},
): string {
  if (!toolbar) return '';
  const translate = createTranslator(TABLE_MESSAGES, locale);
  const filter = escapeAttribute(translate('table.filter'));
  const freeze = escapeText(translate('table.freezeFirstColumn'));
  return [
    '<div class="table-toolbar">',
    search
      ? `<label class="table-search"><input type="search" data-table-search aria-label="${filter}" placeholder="${filter}"></label>`
      : '',
    freezeFirstColumn
      ? `<label class="table-toggle"><input type="checkbox" data-table-freeze> ${freeze}</label>`
      : '',
    copyCsv
      ? `<button type="button" data-table-copy>${escapeText(translate('table.copyCsv'))}</button>`
      : '',
    '</div>',
  ].join('');
}

export function renderTableColgroup({ mode, preferredWidth, columns }: TableLayout): string {
  if (columns.length === 0) return '';
  const cols = columns.map(({ width }) => {
    const percent = Math.round((width / preferredWidth) * 1_000_000) / 10_000;
    return `<col style="width: ${mode === 'scroll' ? `${width}px` : `${percent}%`}">`;
  });
  return `<colgroup>${cols.join('')}</colgroup>`;
}

/** A table's card up to its rows; `TABLE_CARD_CLOSE` ends it. */
export function tableCardOpen(
  complexity: TableComplexityAttributes,
  layout: TableLayout,
  locale: LanguageTag,
): string {
  return (
    `<div ${tableCardAttributeString(complexity, layout)}>` +
    renderTableToolbar(complexity, { locale }) +
    `<div ${tableScrollAttributeString(layout)}><table>` +
    renderTableColgroup(layout)
  );
}

export const TABLE_CARD_CLOSE = '</table></div></div>';
