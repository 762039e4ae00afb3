import { cellSourceFromText } from '../../../content/tables/cell-text.js';
import { replaceMarkdownTableCells } from '../../../content/tables/pipe-table-editing.js';
import type { SourceEditorOptions } from '../../../types/source-editor.js';
import { pictureIn } from '../pasted-picture.js';
import type { TableEditing } from './editing.js';
import { pastePicture } from './pasted-picture.js';
import type { TableEdit } from './tools.js';

type Rows = readonly (readonly string[])[];

/** Copied cells as they are written, beside the words that all other programs take. */
const CELL_SOURCES = 'text/tab-separated-values';

/** A cell of a spreadsheet, in quotes where it holds tabs or line breaks, and what ends it. */
const CELL = /("(?:[^"]|"")*"(?=[\t\n]|$)|[^\t\n]*)([\t\n]|$)/gy;

function spreadsheetRows(text: string): string[][] {
  const rows: string[][] = [[]];
  for (const [, cell = '', end] of text.matchAll(CELL)) {
    const isQuoted = /^"[^]*(?:[\t\n]|"")[^]*"$/.test(cell);
    rows.at(-1)?.push(isQuoted ? cell.slice(1, -1).replaceAll('""', '"') : cell);
    if (end === '') break;
    if (end === '\n') rows.push([]);
  }
  return rows;
}

/** Whether a text is what rows of cells look like without their borders. */
function isOfTable(html: string, { length }: Rows): boolean {
  const copied = new DOMParser().parseFromString(html, 'text/html');
  return copied.querySelectorAll('tr').length === length;
}

/** The cells on the clipboard as they would be typed; null where it holds another text. */
export function cellsFrom(clipboard: DataTransfer): Rows | null {
  const sources = clipboard.getData(CELL_SOURCES);
  if (sources !== '') return sources.split('\n').map((row) => row.split('\t'));
  const text = clipboard.getData('text/plain').replace(/\r\n?/g, '\n').replace(/\n$/, '');
  const rows = spreadsheetRows(text);
  const areCells = text.includes('\t') || isOfTable(clipboard.getData('text/html'), rows);
  return areCells
    ? rows.map((row) => row.map((cell) => cell.trim().replaceAll('\n', '<br>')))
    : null;
}

/** The selected cells as spreadsheets take them. */
function selectedCellText(root: HTMLElement): string {
  return Array.from(root.querySelectorAll('.cm-live-table tr'), (row) =>
    Array.from(row.querySelectorAll<HTMLElement>('.is-selected'), ({ innerText }) =>
      innerText.replace(/\s+/g, ' ').trim(),
    ),
  )
    .filter((cells) => cells.length > 0)
    .map((cells) => cells.join('\t'))
    .join('\n');
}

function selectedSources(editing: TableEditing): string {
  const { block, range } = editing.selectedTable() ?? {};
  if (!block || !range) return '';
  return block.table.visualRows
    .slice(range.minRow, range.maxRow + 1)
    .map(({ cells }) =>
      cells
        .slice(range.minColumn, range.maxColumn + 1)
        .map(({ content }) => content.replaceAll('\t', ' '))
        .join('\t'),
    )
    .join('\n');
}

function filledWith(rows: Rows): TableEdit {
  const sources = rows.map((row) => row.map(cellSourceFromText));
  return (source, { minRow, minColumn }) =>
    replaceMarkdownTableCells(source, minRow, minColumn, sources);
}

export const emptyCells: TableEdit = (source, { minRow, maxRow, minColumn, maxColumn }) => {
  const row = Array<string>(maxColumn - minColumn + 1).fill('');
  const rows = Array<typeof row>(maxRow - minRow + 1).fill(row);
  return replaceMarkdownTableCells(source, minRow, minColumn, rows);
};

/** Cell by cell as far as the table reaches, and any other text into one cell. */
function pasteCells(
  editing: TableEditing,
  clipboard: DataTransfer,
  onPasteImage: SourceEditorOptions['onPasteImage'],
): boolean {
  const picture = pictureIn(clipboard);
  if (picture && onPasteImage) {
    void pastePicture(editing, () => onPasteImage(picture));
    return true;
  }
  const cells = cellsFrom(clipboard);
  const [[only] = [], ...others] = cells ?? [];
  const isOne = others.length === 0 && cells?.[0]?.length === 1;
  if (cells && !isOne && editing.edit(filledWith(cells))) return true;
  const text = isOne ? only : clipboard.getData('text/plain');
  return text ? editing.typeInCell(text) : false;
}

/** Exchanges selected cells with the clipboard, where the editor would take the line with the cursor. */
export function exchangeCells(
  editing: TableEditing,
  root: HTMLElement,
  { type, clipboardData }: ClipboardEvent,
  onPasteImage: SourceEditorOptions['onPasteImage'],
): boolean {
  if (!clipboardData) return false;
  if (type === 'paste') return pasteCells(editing, clipboardData, onPasteImage);
  // In an open cell words are selected.
  if (editing.isCellOpen()) return false;
  clipboardData.setData('text/plain', selectedCellText(root));
  clipboardData.setData(CELL_SOURCES, selectedSources(editing));
  if (type === 'cut') editing.edit(emptyCells);
  return true;
}
