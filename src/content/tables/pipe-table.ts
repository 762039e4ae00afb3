import { topLevelPositions } from './top-level-positions.js';

export type MarkdownTableAlignment = 'left' | 'center' | 'right';

export interface MarkdownTableCell {
  readonly column: number;
  readonly from: number;
  readonly to: number;
  readonly raw: string;
  readonly content: string;
  readonly leadingWhitespace: string;
  readonly trailingWhitespace: string;
}

/** One line: `prefix`, the raw cells joined by "|" and `suffix` give it back exactly. */
export interface MarkdownTableRow {
  readonly source: string;
  readonly prefix: string;
  readonly suffix: string;
  readonly leadingPipe: boolean;
  readonly trailingPipe: boolean;
  readonly cells: readonly MarkdownTableCell[];
}

export interface MarkdownTableSourceRow extends MarkdownTableRow {
  readonly lineIndex: number;
}

/** A row that readers see: the header (row 0) or a body row, but not the separator. */
interface MarkdownTableVisualRow extends MarkdownTableSourceRow {
  readonly row: number;
  readonly kind: 'header' | 'body';
}

export interface MarkdownTable {
  readonly source: string;
  readonly newline: '\n' | '\r\n';
  readonly lines: readonly string[];
  readonly sourceRows: readonly MarkdownTableSourceRow[];
  readonly separator: MarkdownTableSourceRow;
  readonly visualRows: readonly MarkdownTableVisualRow[];
  readonly columnCount: number;
  readonly rowCount: number;
  readonly alignments: readonly MarkdownTableAlignment[];
}

export interface MarkdownTableBlock {
  readonly endIndex: number;
  readonly source: string;
  readonly table: MarkdownTable;
}

/** Two corners of a rectangle of cells, by visual row and column. */
export interface MarkdownTableCorners {
  readonly anchorRow: number;
  readonly anchorColumn: number;
  readonly focusRow: number;
  readonly focusColumn: number;
}

export interface MarkdownTableSelection extends MarkdownTableCorners {
  readonly minRow: number;
  readonly maxRow: number;
  readonly minColumn: number;
  readonly maxColumn: number;
}

function parseCell(line: string, column: number, from: number, to: number): MarkdownTableCell {
  const raw = line.slice(from, to);
  const isBlankAt = (index: number): boolean => raw[index] === ' ' || raw[index] === '\t';
  let leading = 0;
  while (isBlankAt(leading)) leading += 1;
  let trailing = raw.length;
  while (isBlankAt(trailing - 1)) trailing -= 1;
  return {
    column,
    from,
    to,
    raw,
    content: raw.trim(),
    leadingWhitespace: raw.slice(0, leading),
    trailingWhitespace: raw.slice(trailing),
  };
}

export function parseMarkdownTableRow(line = ''): MarkdownTableRow | null {
  const start = line.search(/\S/);
  if (start < 0) return null;
  const end = line.trimEnd().length;
  const pipes = topLevelPositions(line, '|', start, end);
  if (pipes.length === 0) return null;

  const leadingPipe = pipes[0] === start;
  const trailingPipe = pipes.at(-1) === end - 1 && !(leadingPipe && pipes.length === 1);
  const cellsFrom = leadingPipe ? start + 1 : start;
  const cellsTo = trailingPipe ? end - 1 : end;

  const cells: MarkdownTableCell[] = [];
  let from = cellsFrom;
  for (const pipe of pipes) {
    if (pipe < cellsFrom || pipe >= cellsTo) continue;
    cells.push(parseCell(line, cells.length, from, pipe));
    from = pipe + 1;
  }
  cells.push(parseCell(line, cells.length, from, cellsTo));

  return {
    source: line,
    prefix: line.slice(0, cellsFrom),
    suffix: line.slice(cellsTo),
    leadingPipe,
    trailingPipe,
    cells,
  };
}

export function isSeparatorContent(content: string): boolean {
  return /^:?-{3,}:?$/.test(content);
}

function isSeparatorFor(header: MarkdownTableRow, row: MarkdownTableRow): boolean {
  return (
    row.cells.length === header.cells.length &&
    row.cells.every((cell) => isSeparatorContent(cell.content))
  );
}

export function alignmentOfSeparator(content: string): MarkdownTableAlignment {
  if (!content.endsWith(':')) return 'left';
  return content.startsWith(':') ? 'center' : 'right';
}

export function parseMarkdownTable(source = ''): MarkdownTable | null {
  const lines = source.split(/\r?\n/);
  const sourceRows: MarkdownTableSourceRow[] = [];
  for (const [lineIndex, line] of lines.entries()) {
    const row = parseMarkdownTableRow(line);
    if (!row) return null;
    sourceRows.push(Object.assign(row, { lineIndex }));
  }
  const [header, separator, ...body] = sourceRows;
  if (!header || !separator || !isSeparatorFor(header, separator)) return null;
  const columnCount = separator.cells.length;
  if (body.some((row) => row.cells.length !== columnCount)) return null;

  return {
    source,
    newline: source.includes('\r\n') ? '\r\n' : '\n',
    lines,
    sourceRows,
    separator,
    visualRows: [
      Object.assign(header, { row: 0, kind: 'header' } as const),
      ...body.map((row, index) => Object.assign(row, { row: index + 1, kind: 'body' } as const)),
    ],
    columnCount,
    rowCount: body.length + 1,
    alignments: separator.cells.map((cell) => alignmentOfSeparator(cell.content)),
  };
}

/** The table that starts at a line of a document; the first line of another shape ends it. */
export function markdownTableBlockAtLines(
  lines: readonly string[],
  index: number,
): MarkdownTableBlock | null {
  // Asked of every line of a document, so the cheapest question comes first.
  if (!lines[index + 1]?.includes('---')) return null;
  const header = parseMarkdownTableRow(lines[index]);
  const separator = header && parseMarkdownTableRow(lines[index + 1]);
  if (!separator || !isSeparatorFor(header, separator)) return null;

  let endIndex = index + 1;
  while (parseMarkdownTableRow(lines[endIndex + 1])?.cells.length === separator.cells.length) {
    endIndex += 1;
  }
  const source = lines.slice(index, endIndex + 1).join('\n');
  const table = parseMarkdownTable(source);
  return table && { endIndex, source, table };
}

export function normalizeMarkdownTableSelection(
  selection: MarkdownTableCorners | null | undefined,
  table: Pick<MarkdownTable, 'rowCount' | 'columnCount'> | null | undefined,
): MarkdownTableSelection | null {
  if (!selection || !table) return null;
  const { anchorRow, anchorColumn, focusRow, focusColumn } = selection;
  if (![anchorRow, anchorColumn, focusRow, focusColumn].every(Number.isInteger)) return null;
  const minRow = Math.min(anchorRow, focusRow);
  const maxRow = Math.max(anchorRow, focusRow);
  const minColumn = Math.min(anchorColumn, focusColumn);
  const maxColumn = Math.max(anchorColumn, focusColumn);
  if (minRow < 0 || minColumn < 0) return null;
  if (maxRow >= table.rowCount || maxColumn >= table.columnCount) return null;
  return { anchorRow, anchorColumn, focusRow, focusColumn, minRow, maxRow, minColumn, maxColumn };
}
