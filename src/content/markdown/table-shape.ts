import type { Token } from 'markdown-it';
import type { TableShape } from '../tables/table-layout.js';
import { readDocumentImageTag } from './image-tag.js';

/** The text whose length decides how much room a cell wants. */
export function measurementText(token: Token): string {
  return token.children?.length ? token.children.map(childText).join('') : token.content;
}

function childText(token: Token): string {
  if (token.nesting !== 0) return '';
  switch (token.type) {
    case 'softbreak':
    case 'hardbreak':
    case 'safe_html_break_inline':
      return ' ';
    case 'safe_image_html_inline':
      return readDocumentImageTag(token.content).alt;
    default:
      return measurementText(token);
  }
}

/** What stands between the opening of a table at `index` and its closing. */
export function tableTokensAt(tokens: readonly Token[], index: number): readonly Token[] {
  let end = index + 1;
  while (end < tokens.length && tokens[end]?.type !== 'table_close') end += 1;
  return tokens.slice(index + 1, end);
}

/** The measurements of the table that opens at `index`. */
export function tableShapeFromTokens(tokens: readonly Token[], index: number): TableShape {
  const cells: string[] = [];
  const cellsByColumn: string[][] = [];
  const headers: string[] = [];
  let rows = 0;
  let column = 0;
  let isHeader = true;
  for (const token of tableTokensAt(tokens, index)) {
    if (token.type === 'tr_open') column = 0;
    else if (token.type === 'thead_close') isHeader = false;
    else if (token.type === 'tr_close' && !isHeader) rows += 1;
    else if (token.type === 'inline') {
      const text = measurementText(token);
      cells.push(text);
      (cellsByColumn[column] ??= []).push(text);
      if (isHeader) headers.push(text);
      column += 1;
    }
  }
  const columnNames = cellsByColumn.map(
    (_, position) => headers[position] || `Column ${position + 1}`,
  );
  return { rows, columns: cellsByColumn.length, columnNames, cellsByColumn, cells };
}
