/*
 * Checks the field definitions of a dataset manifest and turns them into DatasetField records,
 * throwing at the first fault. readFields checks the size of the list, has readField build the
 * fields in order, and then compares their source columns across the whole list. One set of names
 * is passed through all calls to catch duplicates. The readers of rollup and numberFormat get the
 * type already read, since both can demand a numeric field.
 */
import { isRecord } from '../../../public/json-value.js';
import { readNumber } from '../number-text.js';
import {
  datasetError,
  isAbsent,
  objectWithKeys,
  optionalText,
  readWord,
  requiredText,
  writtenValue,
} from './manifest-values.js';

const FIELD_TYPES = ['string', 'integer', 'decimal', 'number', 'boolean', 'date'] as const;
const NUMERIC_ROLLUPS = ['sum', 'avg', 'min', 'max'] as const;
/**
 * The last three work on a field of any type; those taken from NUMERIC_ROLLUPS need numbers.
 */
const SIMPLE_ROLLUPS = [...NUMERIC_ROLLUPS, 'count', 'first', 'last'] as const;
const FIELD_KEYS = [
  'name',
  'label',
  'description',
  'type',
  'unit',
  'required',
  'rollup',
  'sourceColumn',
  'numberFormat',
];
const RATIO_KEYS = ['op', 'numerator', 'denominator', 'scale'];
const NUMBER_FORMATS = ['comma-grouped'] as const;
const MAX_FIELDS = 100;
const MAX_COLUMN = 10_000;

export type DatasetFieldType = (typeof FIELD_TYPES)[number];

interface SimpleRollup {
  readonly op: (typeof SIMPLE_ROLLUPS)[number];
}

/** The sum of one field divided by the sum of another, times `scale`. */
interface RatioRollup {
  readonly op: 'ratioOfSums';
  readonly numerator: string;
  readonly denominator: string;
  readonly scale: number;
}

export interface DatasetField {
  readonly name: string;
  readonly type: DatasetFieldType;
  readonly required: boolean;
  readonly label: string;
  readonly description: string;
  readonly unit: string;
  /** How the values of several rows make one; null when they cannot. */
  readonly rollup: SimpleRollup | RatioRollup | null;
  /** Counted from 1; null when the header of the data file names the fields. */
  readonly sourceColumn: number | null;
  /**
   * Empty when no format is set; typedValue then hands a text to readNumber with its commas still
   * in it.
   */
  readonly numberFormat: (typeof NUMBER_FORMATS)[number] | '';
}

export function isNumericType(type: DatasetFieldType): boolean {
  return type === 'integer' || type === 'decimal' || type === 'number';
}

export function readFields(value: unknown): DatasetField[] {
  if (!Array.isArray(value) || value.length === 0 || value.length > MAX_FIELDS) {
    throw datasetError(`Dataset manifest fields must contain 1 to ${MAX_FIELDS} definitions.`);
  }
  const names = new Set<string>();
  const fields = value.map((definition: unknown, index) => readField(definition, index + 1, names));
  const columns = fields.map((field) => field.sourceColumn).filter((column) => column !== null);
  // Column mapping is all or nothing: of three fields, none or all three may set a column, but not
  // two.
  if (columns.length > 0 && columns.length < fields.length) {
    throw datasetError('Every dataset field must set sourceColumn when column mapping is used.');
  }
  // A set drops repeats, so columns 1, 2, 2 leave a size of 2 against a length of 3.
  if (new Set(columns).size < columns.length) {
    throw datasetError('Dataset field sourceColumn values must be unique.');
  }
  return fields;
}

function readField(value: unknown, position: number, names: Set<string>): DatasetField {
  const definition = objectWithKeys(value, `Dataset field ${position}`, FIELD_KEYS);
  const name = requiredText(definition.name, `Dataset field ${position} name`, 128);
  // \p{C} covers control, format and unassigned characters, among others. The name is already
  // trimmed, so a tab is refused only within it, not at its ends.
  if (/[,\p{C}]/u.test(name)) {
    throw datasetError(`Dataset field name contains unsupported characters: ${name}.`);
  }
  if (name === 'period') {
    throw datasetError('Dataset field name "period" is reserved for rendered time buckets.');
  }
  // Names are compared with their case, so "Sales" and "sales" are two fields. The name is added
  // only after this test, or it would collide with itself.
  if (names.has(name)) throw datasetError(`Dataset field names must be unique: ${name}.`);
  names.add(name);

  // Case and outer blanks do not matter here: " Integer " is read as integer.
  const type = readWord(definition.type, FIELD_TYPES);
  if (!type) {
    throw datasetError(`Unsupported type for field "${name}": ${writtenValue(definition.type)}.`);
  }
  // Only the JSON value true makes a field required; the text "true" or the number 1 leaves it
  // optional.
  return {
    name,
    type,
    required: definition.required === true,
    rollup: readRollup(definition.rollup, name, type),
    sourceColumn: readSourceColumn(definition.sourceColumn, name),
    numberFormat: readNumberFormat(definition.numberFormat, name, type),
    label: optionalText(definition.label, `Field "${name}" label`, 256),
    description: optionalText(definition.description, `Field "${name}" description`, 1000),
    unit: optionalText(definition.unit, `Field "${name}" unit`, 64),
  };
}

function readRollup(
  value: unknown,
  name: string,
  type: DatasetFieldType,
): SimpleRollup | RatioRollup | null {
  if (isAbsent(value)) return null;
  // A number can never name a rollup, but it is let in here so that the message calls it
  // unsupported instead of asking for an object. Unlike the type, the word must be in lower case:
  // "Sum" is refused.
  if (typeof value === 'string' || typeof value === 'number') {
    const text = String(value).trim();
    const op = SIMPLE_ROLLUPS.find((rollup) => rollup === text);
    if (!op) throw datasetError(`Unsupported rollup for field "${name}": ${value}.`);
    if (NUMERIC_ROLLUPS.some((rollup) => rollup === op) && !isNumericType(type)) {
      throw datasetError(`Rollup ${op} requires a numeric field: ${name}.`);
    }
    return { op };
  }
  if (!isRecord(value)) {
    throw datasetError(`Rollup for field "${name}" must be a JSON object.`);
  }
  if (Object.keys(value).some((key) => !RATIO_KEYS.includes(key))) {
    throw datasetError(`Rollup for field "${name}" contains unsupported keys.`);
  }
  if (value.op !== 'ratioOfSums') {
    throw datasetError(`Unsupported rollup for field "${name}": ${writtenValue(value.op)}.`);
  }
  // The quotient is a number whatever the two summed fields hold, so the field that shows it must
  // be numeric.
  if (!isNumericType(type)) {
    throw datasetError(`ratioOfSums requires a numeric result field: ${name}.`);
  }
  // A missing or null scale is 1. Sums of 50 and 200 then give 0.25, and with a scale of 100 they
  // give 25.
  const scale = readNumber(value.scale ?? 1);
  if (scale === undefined) {
    throw datasetError(`ratioOfSums scale must be numeric for field "${name}".`);
  }
  // The numerator and denominator are kept as names without a lookup; fields further down the list
  // have not been read at this point.
  return {
    op: value.op,
    numerator: requiredText(value.numerator, `Field "${name}" ratio numerator`, 128),
    denominator: requiredText(value.denominator, `Field "${name}" ratio denominator`, 128),
    scale,
  };
}

function readSourceColumn(value: unknown, name: string): number | null {
  // Only the exact empty text counts as unset. A column must be a JSON number, so both " " and "3"
  // reach the error below.
  if (value === undefined || value === null || value === '') return null;
  if (typeof value === 'number' && Number.isInteger(value) && value >= 1 && value <= MAX_COLUMN) {
    return value;
  }
  throw datasetError(`Field "${name}" sourceColumn must be an integer from 1 to ${MAX_COLUMN}.`);
}

function readNumberFormat(
  value: unknown,
  name: string,
  type: DatasetFieldType,
): DatasetField['numberFormat'] {
  if (isAbsent(value)) return '';
  // writtenValue turns anything that is not a text into its JSON, which matches no format and then
  // appears in the message. Outer blanks are ignored, but case is not.
  const format = NUMBER_FORMATS.find((candidate) => candidate === writtenValue(value).trim());
  if (!format) {
    throw datasetError(`Unsupported numberFormat for field "${name}": ${writtenValue(value)}.`);
  }
  if (!isNumericType(type)) {
    throw datasetError(`numberFormat requires a numeric field: ${name}.`);
  }
  return format;
}
