import type { MarkdownIt, Token } from 'markdown-it';
import type { SourceLineRange } from '../../types/source-lines.js';
import { hasLongWord, TABLE_CARD_CLOSE, tableCardOpen } from '../tables/table-card.js';
import { tableComplexityAttributes } from '../tables/table-complexity.js';
import { tableLayoutAttributes } from '../tables/table-layout.js';
import { parseInlineText } from './block-writer.js';
import { environmentOf } from './environment.js';
import {
  type RenderEnvironment,
  sourceBlockClose,
  sourceBlockOpen,
  sourceRangeOf,
} from './source-block.js';
import { measurementText, tableShapeFromTokens, tableTokensAt } from './table-shape.js';

interface TableRow {
  readonly token: Token;
  readonly range: SourceLineRange;
}

/** The rows with their lines; the header's reach over the delimiter row below it. */
function tableRows(
  tokens: readonly Token[],
  tableIndex: number,
  environment: RenderEnvironment,
): TableRow[] {
  const rows: TableRow[] = [];
  for (const token of tableTokensAt(tokens, tableIndex)) {
    const range = token.type === 'tr_open' ? sourceRangeOf(token, environment) : null;
    if (range) rows.push({ token, range });
  }
  const [header, second] = rows;
  if (header && second && second.range.start > header.range.end) {
    const range = { start: header.range.start, end: second.range.start - 1 };
    return [{ token: header.token, range }, ...rows.slice(1)];
  }
  return rows;
}

/** Tables stand in a card that scrolls, with column widths that fit their content. */
export function tables(markdown: MarkdownIt): void {
  const { rules } = markdown.renderer;

  rules['table_open'] = (tokens, index, _options, env) => {
    const token = tokens[index];
    if (!token) return '';
    const environment = environmentOf(env);
    let cell = token;
    for (const content of tableTokensAt(tokens, index)) {
      if (content.type === 'inline') {
        parseInlineText(markdown, content, env);
        if (hasLongWord(measurementText(content))) cell.attrJoin('class', 'may-break');
      }
      cell = content;
    }
    const shape = tableShapeFromTokens(tokens, index);
    const attributes = tableComplexityAttributes(shape);
    const layout = tableLayoutAttributes(shape);
    const rows = tableRows(tokens, index, environment);
    for (const { token: row, range } of rows) {
      row.attrSet('data-source-table-line', range.start);
      if (range.end > range.start) row.attrSet('data-source-table-end', range.end);
    }
    const ranges = rows.map(({ range }) => range);
    return (
      sourceBlockOpen(token, environment, { lineLayout: 'table', ranges }) +
      tableCardOpen(attributes, layout, environment.translate.locale)
    );
  };
  rules['table_close'] = () => TABLE_CARD_CLOSE + sourceBlockClose();
}
