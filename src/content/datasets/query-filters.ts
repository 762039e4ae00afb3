/*
 * Reads the filters of a query and tests cell values against them. Each filter becomes a set of
 * values and a flag, so that one lookup in passesFilter serves all four operators. The values are
 * first brought to the type of their field, because a set compares without conversion: the text
 * "5" would never match the number 5 in a column.
 */
import { isRecord, scalarText } from '../../../public/json-value.js';
import { readNumber } from '../number-text.js';
import { parseDay } from './calendar.js';
import type { DatasetValue } from './dataset-values.js';
import type { DatasetField, DatasetFieldType } from './manifest-fields.js';
import { datasetQueryError } from './query-error.js';

export interface RowFilter {
  readonly field: string;
  readonly values: ReadonlySet<DatasetValue>;
  /** Whether the rows with one of the values stay, or all others. */
  readonly keeps: boolean;
}

const FILTER_KEYS = ['field', 'op', 'value'];
const FILTER_OPERATORS = ['eq', 'notEq', 'in', 'notIn'] as const;
const MAX_FILTERS = 10;
const MAX_FILTER_VALUES = 100;

/** Reads the `where` of a query: one test for each filter, all of which a row must pass. */
export function normalizeFilters(where: unknown, fields: readonly DatasetField[]): RowFilter[] {
  // Only a missing `where` means no filters; null is refused like any other value that is not an
  // array.
  if (where === undefined) return [];
  if (!Array.isArray(where) || where.length > MAX_FILTERS) {
    throw datasetQueryError(`Dataset query where must contain at most ${MAX_FILTERS} filters.`);
  }
  return where.map((filter: unknown) => readFilter(filter, fields));
}

function readFilter(filter: unknown, fields: readonly DatasetField[]): RowFilter {
  if (!isRecord(filter)) throw datasetQueryError('Each dataset filter must be an object.');
  if (Object.keys(filter).some((key) => !FILTER_KEYS.includes(key))) {
    throw datasetQueryError('Dataset filters support only field, op, and value.');
  }
  const name = scalarText(filter.field) ?? '';
  const field = fields.find((candidate) => candidate.name === name);
  if (!field) throw datasetQueryError(`Unknown filter field: ${name}.`);
  // A missing, null or empty operator stands for eq.
  const opText = scalarText(filter.op ?? '') || 'eq';
  const op = FILTER_OPERATORS.find((operator) => operator === opText);
  if (!op) throw datasetQueryError(`Unsupported filter operator: ${opText}.`);

  // A single value is wrapped in an array, so the steps below treat eq as an in with one value,
  // and notEq as a notIn. Repeated values collapse in the set, but the limit counts them before
  // that.
  const values = op === 'in' || op === 'notIn' ? filter.value : [filter.value];
  if (!Array.isArray(values) || values.length === 0 || values.length > MAX_FILTER_VALUES) {
    throw datasetQueryError(`${op} filters require 1 to ${MAX_FILTER_VALUES} values.`);
  }
  return {
    field: name,
    values: new Set(values.map((value: unknown) => coerceFilterValue(value, field))),
    keeps: op === 'eq' || op === 'in',
  };
}

export function passesFilter({ values, keeps }: RowFilter, value: DatasetValue): boolean {
  // With the values 1 and 2, notIn lets 3 pass, since false equals false, while in drops it. A
  // blank cell is null and so passes notEq and notIn unless null is among the values.
  return values.has(value) === keeps;
}

/** Null asks for blank cells. */
function coerceFilterValue(value: unknown, { name, type }: DatasetField): DatasetValue {
  // Null skips the reading by type, for it is a valid value to look for; undefined alone marks a
  // failure, so the two must be kept apart.
  const typed = value === null ? null : valueOfType(value, type);
  if (typed === undefined) {
    const expected = type === 'date' ? 'YYYY-MM-DD' : type;
    throw datasetQueryError(`Filter value for "${name}" must be ${expected}.`);
  }
  return typed;
}

function valueOfType(value: unknown, type: DatasetFieldType): DatasetValue | undefined {
  const text = scalarText(value) ?? '';
  switch (type) {
    case 'string':
      return scalarText(value);
    case 'date':
      return parseDay(text) === undefined ? undefined : text;
    case 'boolean': {
      // Only these two words count, in any case; 1 and 0, which typedValue accepts in cells, are
      // refused in a filter.
      const word = text.toLowerCase();
      if (word === 'true') return true;
      return word === 'false' ? false : undefined;
    }
    case 'integer':
    case 'decimal':
    case 'number': {
      const number = readNumber(value);
      // An unreadable number is undefined and is refused for all three types: it fails the integer
      // test, or is returned as it is. 2.5 is refused for an integer field only.
      return type === 'integer' && !Number.isInteger(number) ? undefined : number;
    }
  }
}
