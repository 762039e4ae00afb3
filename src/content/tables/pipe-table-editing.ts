import {
  formatMarkdownTableCellContent,
  type MarkdownTableFormatPatch,
  parseMarkdownTableCellFormat,
} from './cell-format.js';
import {
  alignmentOfSeparator,
  isSeparatorContent,
  type MarkdownTable,
  type MarkdownTableAlignment,
  type MarkdownTableCell,
  type MarkdownTableCorners,
  type MarkdownTableSelection,
  type MarkdownTableSourceRow,
  normalizeMarkdownTableSelection,
  parseMarkdownTable,
} from './pipe-table.js';

export interface MarkdownTableEditResult {
  readonly source: string;
  readonly changed: boolean;
}

interface MarkdownTableSelectionEdit extends MarkdownTableEditResult {
  readonly selection: MarkdownTableSelection;
}

/** What the selected cells have in common; a property in which they differ is "mixed". */
export interface MarkdownTableFormatState {
  readonly bold: boolean | 'mixed';
  readonly italic: boolean | 'mixed';
  readonly strikethrough: boolean | 'mixed';
  readonly color: string | null;
  readonly backgroundColor: string | null;
  readonly alignment: MarkdownTableAlignment | 'mixed';
  readonly alignments: readonly MarkdownTableAlignment[];
  readonly selection: MarkdownTableSelection;
}

type Corners = MarkdownTableCorners | null | undefined;
type Columns = Pick<MarkdownTableSelection, 'minColumn' | 'maxColumn'>;

function cellWith(cell: MarkdownTableCell, content: string): string {
  if (cell.content === '' && cell.raw !== '') return ` ${content} `;
  // A backslash right before the pipe would be read as escaping it.
  const end = cell.trailingWhitespace || (content.endsWith('\\') ? ' ' : '');
  return cell.leadingWhitespace + content + end;
}

/** A first cell that is nothing, code or the start of another block unless a pipe stands before it. */
const NEEDS_OPENING_PIPE =
  /^(?:\s*$| {4}|\t| {0,3}(?:>|#{1,6}\s|(?:[-+*]|\d{1,9}[.)])\s|`{3}|~{3}))/;

/** A line with new cells. A blank outer cell is lost without its pipe. */
function lineWith(row: MarkdownTableSourceRow, cells: readonly string[]): string {
  const [first = '', last = ''] = [cells[0], cells.at(-1)];
  const isWide = cells.length > 1;
  const opening = isWide && !row.leadingPipe && NEEDS_OPENING_PIPE.test(first) ? '|' : '';
  const closing = isWide && !row.trailingPipe && last.trim() === '' ? '|' : '';
  return row.prefix + opening + cells.join('|') + closing + row.suffix;
}

function tableWith(table: MarkdownTable, lines: readonly string[]): MarkdownTableEditResult {
  const source = lines.join(table.newline);
  return { source, changed: source !== table.source };
}

/** Rewrites the cells of some rows and columns, or none when one of them cannot be rewritten. */
function editCells(
  table: MarkdownTable,
  rows: readonly MarkdownTableSourceRow[],
  { minColumn, maxColumn }: Columns,
  rewrite: (content: string, row: number, column: number) => string | null,
): MarkdownTableEditResult | null {
  const lines = [...table.lines];
  for (const [index, row] of rows.entries()) {
    const cells = row.cells.map((cell) => cell.raw);
    for (const cell of row.cells.slice(minColumn, maxColumn + 1)) {
      const content = rewrite(cell.content, index, cell.column - minColumn);
      if (content === null) return null;
      cells[cell.column] = cellWith(cell, content);
    }
    lines[row.lineIndex] = lineWith(row, cells);
  }
  return tableWith(table, lines);
}

/** Writes rows of cells from a cell on; null where the table does not reach that far. */
export function replaceMarkdownTableCells(
  source: string,
  row: number,
  column: number,
  contents: readonly (readonly string[])[],
): MarkdownTableEditResult | null {
  const table = parseMarkdownTable(source);
  const width = Math.max(...contents.map((cells) => cells.length));
  const [maxRow, maxColumn] = [row + contents.length - 1, column + width - 1];
  const isThere = table?.visualRows[row] && table.visualRows[maxRow]?.cells[maxColumn];
  if (!isThere || contents.flat().some((content) => /[\r\n]/.test(content))) return null;
  const rows = table.visualRows.slice(row, maxRow + 1);
  return editCells(
    table,
    rows,
    { minColumn: column, maxColumn },
    (content, index, cell) => contents[index]?.[cell] ?? content,
  );
}

export function replaceMarkdownTableCell(
  source: string,
  row: number,
  column: number,
  content = '',
): (MarkdownTableEditResult & { readonly row: number; readonly column: number }) | null {
  const edit = replaceMarkdownTableCells(source, row, column, [[content]]);
  return edit && { ...edit, row, column };
}

export function applyMarkdownTableCellFormat(
  source: string,
  corners: Corners,
  patch: MarkdownTableFormatPatch,
): MarkdownTableSelectionEdit | null {
  const table = parseMarkdownTable(source);
  const selection = normalizeMarkdownTableSelection(corners, table);
  if (!table || !selection) return null;
  const rows = table.visualRows.slice(selection.minRow, selection.maxRow + 1);
  const edit = editCells(table, rows, selection, (content) =>
    formatMarkdownTableCellContent(content, patch),
  );
  return edit && { ...edit, selection };
}

export function applyMarkdownTableTextColor(
  source: string,
  corners: Corners,
  color?: string | null,
): MarkdownTableSelectionEdit | null {
  return applyMarkdownTableCellFormat(source, corners, { color });
}

export function applyMarkdownTableHighlightColor(
  source: string,
  corners: Corners,
  backgroundColor?: string | null,
): MarkdownTableSelectionEdit | null {
  return applyMarkdownTableCellFormat(source, corners, { backgroundColor });
}

export function applyMarkdownTableTextStyle(
  source: string,
  corners: Corners,
  style: string,
  enabled: boolean,
): MarkdownTableSelectionEdit | null {
  switch (style) {
    case 'bold':
    case 'italic':
    case 'strikethrough':
      return applyMarkdownTableCellFormat(source, corners, { [style]: enabled });
    default:
      return null;
  }
}

export function clearMarkdownTableTextFormatting(
  source: string,
  corners: Corners,
): MarkdownTableSelectionEdit | null {
  return applyMarkdownTableCellFormat(source, corners, {
    bold: false,
    italic: false,
    strikethrough: false,
    color: null,
    backgroundColor: null,
  });
}

function commonValue<Value>(values: readonly Value[]): Value | 'mixed' {
  const [first, ...others] = new Set(values);
  return first === undefined || others.length > 0 ? 'mixed' : first;
}

export function markdownTableSelectionFormatState(
  source: string,
  corners: Corners,
): MarkdownTableFormatState | null {
  const table = parseMarkdownTable(source);
  const selection = normalizeMarkdownTableSelection(corners, table);
  if (!table || !selection) return null;
  const { minRow, maxRow, minColumn, maxColumn } = selection;
  const cells = table.visualRows
    .slice(minRow, maxRow + 1)
    .flatMap((row) => row.cells.slice(minColumn, maxColumn + 1));
  // A cell without words takes no format, and would be the one that differs.
  const written = cells.filter((cell) => cell.content !== '');
  const formats = (written.length > 0 ? written : cells).map((cell) =>
    parseMarkdownTableCellFormat(cell.content),
  );
  const alignments = table.alignments.slice(minColumn, maxColumn + 1);
  return {
    bold: commonValue(formats.map((format) => format.bold)),
    italic: commonValue(formats.map((format) => format.italic)),
    strikethrough: commonValue(formats.map((format) => format.strikethrough)),
    color: commonValue(formats.map((format) => format.color)),
    backgroundColor: commonValue(formats.map((format) => format.backgroundColor)),
    alignment: commonValue(alignments),
    alignments: [...new Set(alignments)],
    selection,
  };
}

/** The separator cell for an alignment, with as many hyphens as before. */
export function separatorContentForAlignment(content: string, alignment: string): string | null {
  if (!isSeparatorContent(content)) return null;
  const hyphens = content.replaceAll(':', '');
  switch (alignment) {
    case alignmentOfSeparator(content):
      return content;
    case 'left':
      return `:${hyphens}`;
    case 'center':
      return `:${hyphens}:`;
    case 'right':
      return `${hyphens}:`;
    default:
      return null;
  }
}

export function alignMarkdownTableColumns(
  source: string,
  corners: Corners,
  alignment: string,
): (MarkdownTableSelectionEdit & { readonly alignment: string }) | null {
  const table = parseMarkdownTable(source);
  const selection = normalizeMarkdownTableSelection(corners, table);
  if (!table || !selection) return null;
  const edit = editCells(table, [table.separator], selection, (content) =>
    separatorContentForAlignment(content, alignment),
  );
  return edit && { ...edit, alignment, selection };
}

export function reorderMarkdownTableColumn(
  source: string,
  fromColumn: number,
  toColumn: number,
): (MarkdownTableEditResult & { readonly fromColumn: number; readonly toColumn: number }) | null {
  const table = parseMarkdownTable(source);
  if (!table?.alignments[fromColumn] || !table.alignments[toColumn]) return null;
  if (fromColumn === toColumn) return { source, changed: false, fromColumn, toColumn };
  const lines = table.sourceRows.map((row) => {
    const cells = row.cells.map(({ raw }) => (raw.endsWith('\\') ? `${raw} ` : raw));
    cells.splice(toColumn, 0, ...cells.splice(fromColumn, 1));
    return lineWith(row, cells);
  });
  return { ...tableWith(table, lines), fromColumn, toColumn };
}
