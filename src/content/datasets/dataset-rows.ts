/*
 * Turns the text of a JSON, CSV or TSV data file into typed rows that keep the rules of the
 * manifest. Each format is first wrapped in a RowSource, which tells the names and raw values of a
 * row, so that one validator serves them all. The validator drops blank rows if the manifest says
 * so, then checks names, types, period starts and key uniqueness row by row. The first problem
 * found throws, so callers get either all rows or none.
 */
import { isRecord } from '../../../public/json-value.js';
import { isDatasetPeriodStart } from '../dataset-granularity.js';
import type { DatasetFormat, DatasetManifest, DatasetTime } from '../dataset-manifest.js';
import { parseDelimitedRecords } from '../delimited-data.js';
import { type DatasetValue, isBlank, typedValue } from './dataset-values.js';
import type { DatasetField } from './manifest-fields.js';
import { datasetError, parseDatasetJson } from './manifest-values.js';

/** One value for every field of the manifest. */
export type DatasetRow = Readonly<Record<string, DatasetValue>>;

/** The rows of a data file before their values are read. */
interface RowSource<Row> {
  readonly rows: readonly Row[];
  /** Undefined for what is no row at all. */
  namesOf(row: Row): readonly string[] | undefined;
  /**
   * Gives undefined where the row has no such value; typing and blank checks come later.
   */
  valueOf(row: Row, name: string): unknown;
}

type CellRecord = readonly string[];

/**
 * Applied before blank rows are skipped, so those count towards the limit too.
 */
const MAX_ROWS = 250_000;

/** Rows inherit nothing, so that a field may have any name, also "__proto__". */
const NO_MEMBERS: object = Object.freeze(Object.create(null));

/** The typed rows of a data file, in its order. */
export function parseDatasetRows(
  text: string,
  format: DatasetFormat,
  manifest: DatasetManifest,
): DatasetRow[] {
  return format === 'json'
    ? validateRows(jsonRows(text, manifest.fields), manifest)
    : validateRows(delimitedRows(text, format, manifest.fields), manifest);
}

function jsonRows(text: string, fields: readonly DatasetField[]): RowSource<unknown> {
  // Column numbers mean nothing for objects with named members, so the manifest is refused before
  // the text is even parsed.
  if (fields.some((field) => field.sourceColumn !== null)) {
    throw datasetError('Dataset field sourceColumn is supported only for CSV and TSV data.');
  }
  const data = parseDatasetJson(text, 'Dataset data');
  const rows: unknown = isRecord(data) ? data.rows : data;
  if (!Array.isArray(rows)) {
    throw datasetError('JSON dataset data must be an array or an object with a rows array.');
  }
  return {
    rows,
    namesOf: (row) => (isRecord(row) ? Object.keys(row) : undefined),
    // What an object inherits, such as "constructor", is no value.
    valueOf: (row, name) => (isRecord(row) && Object.hasOwn(row, name) ? row[name] : undefined),
  };
}

function delimitedRows(
  text: string,
  format: 'csv' | 'tsv',
  fields: readonly DatasetField[],
): RowSource<CellRecord> {
  // The first record is the header. Text without records leaves an empty header and no rows.
  const [header = [], ...rows] = splitRecords(text, format);
  // The header is examined only if rows follow it. A file with just a header is thus reported as
  // having no rows, whatever else its header might be refused for.
  const columns = rows.length > 0 ? fieldColumns(header, rows, fields) : new Map<string, number>();
  const names = [...columns.keys()];
  return {
    rows,
    // All records share the header's names, or the names of the fields when columns are mapped by
    // number. A record that is too short still has the name, with undefined as its value.
    namesOf: () => names,
    // An unknown name leads to index -1, where an array has no element, and so to undefined.
    valueOf: (record, name) => record[columns.get(name) ?? -1],
  };
}

function splitRecords(text: string, format: 'csv' | 'tsv'): string[][] {
  try {
    return parseDelimitedRecords(text, format === 'csv' ? ',' : '\t');
  } catch (error) {
    // Repeats the parser's message as a dataset error, so that broken quoting is reported like
    // other bad data, and keeps the original as the cause.
    throw datasetError(error instanceof Error ? error.message : String(error), { cause: error });
  }
}

/** The position of every named column, counted from 0. */
function fieldColumns(
  header: CellRecord,
  rows: readonly CellRecord[],
  fields: readonly DatasetField[],
): ReadonlyMap<string, number> {
  const numbers = fields.flatMap((field) => field.sourceColumn ?? []);
  // One numbered field switches the whole file to mapping by position. Header names are then
  // ignored, so they may be empty or repeated; the header's width still bounds the numbers.
  if (numbers.length > 0) {
    const last = Math.max(...numbers);
    if (last > header.length) {
      throw datasetError(
        `Dataset field sourceColumn ${last} exceeds the ${header.length}-column source header.`,
      );
    }
    // Numbers count from 1 and positions from 0, so 3 becomes 2. A field without a number gets -1,
    // where no cell is found.
    return new Map(fields.map(({ name, sourceColumn }) => [name, (sourceColumn ?? 0) - 1]));
  }

  // Repeated names collapse into one Map entry, which the size check below relies on: "date, date"
  // gives 1 entry for 2 columns, as names are trimmed first.
  const columns = new Map(header.map((name, column) => [name.trim(), column]));
  if (columns.has('')) throw datasetError('Dataset data headers must not be empty.');
  if (columns.size < header.length) throw datasetError('Dataset data headers must be unique.');
  // Blank cells past the header, as trailing separators leave them, are tolerated; a cell with
  // content there has no name and is refused.
  const wide = rows.findIndex((record) => !record.slice(header.length).every(isBlank));
  if (wide >= 0) throw datasetError(`Dataset row ${wide + 1} contains more values than headers.`);
  return columns;
}

function validateRows<Row>(source: RowSource<Row>, manifest: DatasetManifest): DatasetRow[] {
  if (source.rows.length === 0) throw datasetError('Dataset data must contain at least one row.');
  if (source.rows.length > MAX_ROWS) {
    throw datasetError(`Dataset data exceeds the ${MAX_ROWS} row limit.`);
  }
  const { fields, primaryKey, time } = manifest;
  // A row that is no object counts as holding values, so that it reaches the error below instead
  // of being skipped as blank. The time field is disregarded, because files may list dates that
  // have no data yet.
  const holdsValues = (row: Row): boolean =>
    source.namesOf(row) === undefined ||
    fields.some(({ name }) => name !== time.field && !isBlank(source.valueOf(row, name)));
  const rows = manifest.skipBlankRows ? source.rows.filter(holdsValues) : source.rows;
  if (rows.length === 0) {
    throw datasetError('Dataset data must contain at least one non-blank row.');
  }

  const fieldNames = new Set(fields.map((field) => field.name));
  const keys = new Set<string>();
  return rows.map((sourceRow, position) => {
    // Counted from 1 after blank rows were dropped and without the header, so it can differ from
    // the line in the file.
    const number = position + 1;
    const names = source.namesOf(sourceRow);
    if (!names) throw datasetError(`Dataset row ${number} must be a JSON object.`);
    const unknownName = names.find((name) => !fieldNames.has(name));
    if (unknownName !== undefined) {
      throw datasetError(`Dataset row ${number} contains an undefined field: ${unknownName}.`);
    }

    // Without the setter of Object.prototype, assigning to "__proto__" creates a plain own
    // property like any other.
    const row: Record<string, DatasetValue> = Object.create(NO_MEMBERS);
    // Going through the manifest's fields, not the row's names, gives all rows the same fields in
    // the same order, even where the source lacks a value.
    for (const field of fields) {
      row[field.name] = typedValue(source.valueOf(sourceRow, field.name), field, number);
    }
    // Runs after typing, so that a malformed date is reported as such first. What remains are real
    // dates that do not open a period, such as a Tuesday in weeks that start on Monday.
    if (!isDatasetPeriodStart(String(row[time.field]), time.sourceGranularity, time.weekStartsOn)) {
      throw datasetError(
        `Dataset row ${number} time field "${time.field}" must be ${periodStartName(time)}.`,
      );
    }
    // JSON keeps the parts and their types apart: "x,y" with "z" differs from "x" with "y,z", and
    // the number 1 from the text "1".
    const key = JSON.stringify(primaryKey.map((name) => row[name]));
    if (keys.has(key)) throw datasetError(`Dataset primaryKey is duplicated at row ${number}.`);
    keys.add(key);
    return row;
  });
}

/**
 * Words the error above only; the check itself is made by isDatasetPeriodStart, so a new
 * granularity needs both.
 */
function periodStartName({ sourceGranularity, weekStartsOn }: DatasetTime): string {
  switch (sourceGranularity) {
    case 'day':
      return 'a valid calendar date';
    case 'week':
      return `a ${weekStartsOn} week start`;
    case 'month':
      return 'the first day of a month';
    case 'quarter':
      return 'the first day of a natural quarter';
  }
}
