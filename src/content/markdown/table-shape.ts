import type { Token } from 'markdown-it';
import { readDocumentImageTag } from './image-tag.js';
import type { TableShape } from '../tables/table-layout.js';

interface MeasuredCell {
  readonly column: number;
  readonly text: string;
  readonly isHeader: boolean;
}

/** The text whose length decides how much room a cell wants. */
function measurementText(token: Token): string {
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

/** The measurements of the table that opens at `index`. */
export function tableShapeFromTokens(tokens: readonly Token[], index: number): TableShape {
  const cells: MeasuredCell[] = [];
  let rows = 0;
  let columns = 0;
  let column = 0;
  let isHeader = true;
  for (const token of tokens.slice(index + 1)) {
    if (token.type === 'table_close') break;
    if (token.type === 'tbody_open') isHeader = false;
    else if (token.type === 'tr_open') column = 0;
    else if (token.type === 'inline') {
      cells.push({ column, text: measurementText(token), isHeader });
      column += 1;
    } else if (token.type === 'tr_close') {
      columns = Math.max(columns, column);
      if (!isHeader) rows += 1;
    }
  }
  const cellsByColumn = Array.from({ length: columns }, (): string[] => []);
  const columnNames = cellsByColumn.map((_, position) => `Column ${position + 1}`);
  for (const cell of cells) {
    cellsByColumn[cell.column]?.push(cell.text);
    if (cell.isHeader && cell.text !== '') columnNames[cell.column] = cell.text;
  }
  return { rows, columns, columnNames, cellsByColumn, cells: cells.map(({ text }) => text) };
}
