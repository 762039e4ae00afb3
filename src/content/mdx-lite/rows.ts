import { jsonAsWritten, parseJsonAsWritten, WrittenNumber } from '../../../public/json-value.js';
import { parseDelimitedRecords } from '../delimited-data.js';

/** One value of a row: what it counts as, and the text that a reader sees. */
export interface Cell {
  readonly value: unknown;
  readonly text: string;
}

export interface Row {
  /** In their order; in an object those named like whole numbers would come first. */
  readonly keys: () => IterableIterator<string>;
  readonly get: (name: string) => Cell | undefined;
  /** The column of a name in small letters, which most people write with a capital. */
  readonly find: (name: string) => Cell | undefined;
}

interface DataBlock {
  /** Lower case; empty when the fence names none. */
  readonly format: string;
  readonly data: string;
}

const NUMBER = /^-?\d+(?:\.\d+)?$/;
/** The line below a table's head. Below the names of CSV a pipe is part of a cell, as in "cat | sort". */
const TABLE_RULE = /^(?=.*-)(?=.*\|)[\t :|-]+$/m;
const DATA_BLOCK = /^(?:[^\S\n]*\n)*([^\S\n]*)```([\w-]*)(?![\w-])[^\n]*\n([^]*)\n[^\S\n]*```\s*$/;

/** A cell of separated text: "007" counts as the number 7 and shows as it was written. */
export function parseCell(source: string): Cell {
  const text = source.trim();
  const number = NUMBER.test(text) ? Number(text) : Number.NaN;
  return { value: Number.isFinite(number) ? number : text, text };
}

function displayText(value: unknown): string {
  if (value === null || value === undefined) return '';
  if (typeof value === 'string') return value;
  if (value instanceof WrittenNumber) return value.text;
  if (Array.isArray(value)) return value.map(displayText).join(', ');
  return typeof value === 'number' ? String(value) : jsonAsWritten(value);
}

function hasMembers(value: unknown): value is object {
  return typeof value === 'object' && value !== null && !(value instanceof WrittenNumber);
}

/** The members of a parsed JSON value or of a dataset's row; a plain text or number has none. */
export function rowOf(record: unknown): Row {
  const entries = hasMembers(record) ? Object.entries(record) : [];
  const cells = new Map(
    entries.map(([name, member]) => {
      const value = member instanceof WrittenNumber ? Number(member.text) : member;
      return [name, { value, text: displayText(member) }];
    }),
  );
  return {
    keys: () => cells.keys(),
    get: (name) => cells.get(name),
    find: (name) =>
      cells.get(name) ?? [...cells].find(([written]) => written.toLowerCase() === name)?.[1],
  };
}

/** The first of the columns that exists, even when its cell is empty. */
export function firstSet(row: Row, ...names: readonly string[]): Cell | undefined {
  return names
    .map((name) => row.find(name))
    .find((cell) => cell?.value !== null && cell?.value !== undefined);
}

/** The text of the first of the columns that exists; 0, false and blanks count as nothing there. */
export function presentText(row: Row, ...names: readonly string[]): string {
  const cell = firstSet(row, ...names);
  return cell?.value ? cell.text : '';
}

export function listAttribute(value = ''): string[] {
  return value
    .split(',')
    .map((item) => item.trim())
    .filter((item) => item !== '');
}

/** The fence that makes up a whole component body; it may stand further in than its component. */
export function dataBlock(body: string): DataBlock | null {
  const [match, indent = '', format = '', data = ''] = DATA_BLOCK.exec(body) ?? [];
  if (match === undefined) return null;
  return { format: format.toLowerCase(), data: data.replace(new RegExp(`^${indent}`, 'gm'), '') };
}

function rowsFromCells(names: readonly string[], records: readonly (readonly string[])[]): Row[] {
  // The rows share their names: thousands of short ones under a long header would fill the memory.
  const positions = new Map(names.map((name, index) => [name, index]));
  const smallNames = new Map(names.map((name, index) => [name.toLowerCase(), index]));
  return records.map((record) => {
    const cellAt = (position: number | undefined) =>
      position === undefined ? undefined : parseCell(record[position] ?? '');
    return {
      keys: () => positions.keys(),
      get: (name) => cellAt(positions.get(name)),
      find: (name) => cellAt(positions.get(name) ?? smallNames.get(name)),
    };
  });
}

function rowsFromJson(text: string): Row[] {
  const value = parseJsonAsWritten(text);
  const rows = typeof value === 'object' && value !== null && 'rows' in value ? value.rows : value;
  if (!Array.isArray(rows)) return [];
  return rows.filter(hasMembers).map(rowOf);
}

/** Hardly anybody quotes a sentence for its commas: in the last column it goes on behind them. */
function withWholeSentence(record: readonly string[], lastName: number): readonly string[] {
  const field = record[lastName]?.trim() ?? '';
  const end = record.findLastIndex((part) => part.trim() !== '') + 1;
  if (end <= lastName + 1 || field === '' || NUMBER.test(field)) return record;
  return [...record.slice(0, lastName), record.slice(lastName, end).join(',')];
}

function rowsFromDelimited(text: string, delimiter: string): Row[] {
  const [names = [], ...records] = parseDelimitedRecords(text, delimiter).filter((record) =>
    record.some((field) => field.trim() !== ''),
  );
  return rowsFromCells(
    names.map((name) => name.trim()),
    delimiter === ','
      ? records.map((record) => withWholeSentence(record, names.length - 1))
      : records,
  );
}

function rowsFromMarkdownTable(text: string): Row[] {
  const lines = text.split('\n').map((line) => line.trim());
  // Without outer pipes nothing tells a row from words around the table that hold one.
  const hasOuterPipes = lines.some((line) => line.startsWith('|'));
  const [names = [], , ...records] = lines
    .filter((line) => (hasOuterPipes ? line.startsWith('|') : line.includes('|')))
    .map((line) =>
      line
        .replace(/^\||(?<!\\)\|$/g, '')
        .split(/(?<!\\)\|/)
        .map((cell) => cell.replaceAll('\\|', '|').trim()),
    );
  return rowsFromCells(names, records);
}

/** Reads a component body: a fence of CSV, TSV or JSON, bare JSON, a pipe table, or bare CSV. */
export function extractRows(body: string): Row[] {
  const block = dataBlock(body);
  if (block?.format === 'json') return rowsFromJson(block.data);
  if (block) return rowsFromDelimited(block.data, block.format === 'tsv' ? '\t' : ',');
  const text = body.trim();
  if (/^[[{]/.test(text)) return rowsFromJson(text);
  return /^.*\|/.test(text) || TABLE_RULE.test(text)
    ? rowsFromMarkdownTable(text)
    : rowsFromDelimited(text, ',');
}
