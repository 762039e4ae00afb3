import type { JsonObject } from '../../public/json-value.js';
import type { DatasetGranularity } from '../types/datasets.js';
import { DATASET_GRANULARITIES } from './dataset-granularity.js';
import { type DatasetField, isNumericType, readFields } from './datasets/manifest-fields.js';
import {
  datasetError,
  isAbsent,
  objectWithKeys,
  optionalText,
  readWord,
  requiredText,
  writtenValue,
} from './datasets/manifest-values.js';

const MANIFEST_KEYS = [
  'schemaVersion',
  'id',
  'title',
  'description',
  'data',
  'format',
  'grain',
  'primaryKey',
  'time',
  'fields',
  'skipBlankRows',
];
const TIME_KEYS = ['field', 'type', 'timezone', 'weekStartsOn', 'calendar', 'sourceGranularity'];
export const DATA_FORMATS = ['csv', 'tsv', 'json'] as const;
const WEEK_STARTS = ['monday', 'sunday'] as const;
const CALENDARS = ['calendar', 'weekdays'] as const;
const MAX_LISTED_FIELDS = 100;

export type DatasetFormat = (typeof DATA_FORMATS)[number];

export interface DatasetTime {
  readonly field: string;
  readonly type: 'date';
  readonly timezone: string;
  readonly weekStartsOn: (typeof WEEK_STARTS)[number];
  /** With "weekdays", a daily series expects nothing on Saturdays and Sundays. */
  readonly calendar: (typeof CALENDARS)[number];
  /** The period that one row covers. */
  readonly sourceGranularity: DatasetGranularity;
}

export interface DatasetManifest {
  readonly schemaVersion: 1;
  readonly id: string;
  readonly title: string;
  readonly description: string;
  /** Path of the data file, relative to the manifest's folder. */
  readonly data: string;
  /** Empty when the extension of the data file tells. */
  readonly format: DatasetFormat | '';
  readonly grain: readonly string[];
  readonly primaryKey: readonly string[];
  readonly time: DatasetTime;
  readonly fields: readonly DatasetField[];
  readonly skipBlankRows: boolean;
}

/** Reads a parsed `*.dataset.json` file; the first fault found is the one reported. */
export function validateManifest(value: unknown): DatasetManifest {
  const manifest = objectWithKeys(value, 'Dataset manifest', MANIFEST_KEYS);
  if (manifest.schemaVersion !== 1) throw datasetError('Dataset manifest schemaVersion must be 1.');
  const id = requiredText(manifest.id, 'Dataset manifest id', 128);
  const data = requiredText(manifest.data, 'Dataset manifest data', 512);
  const fields = readFields(manifest.fields);
  const time = readTime(manifest.time, fields);
  const grain = readFieldNames(manifest.grain, 'Dataset manifest grain', fields);
  const primaryKey = readFieldNames(manifest.primaryKey, 'Dataset manifest primaryKey', fields);
  checkKeys(grain, primaryKey, time, fields);
  checkRatios(fields);
  return {
    schemaVersion: 1,
    id,
    data,
    format: readFormat(manifest.format),
    skipBlankRows: readSkipBlankRows(manifest, fields),
    title: optionalText(manifest.title, 'Dataset manifest title', 256),
    description: optionalText(manifest.description, 'Dataset manifest description', 2000),
    grain,
    primaryKey,
    time,
    fields,
  };
}

function readTime(value: unknown, fields: readonly DatasetField[]): DatasetTime {
  const time = objectWithKeys(value, 'Dataset manifest time', TIME_KEYS);
  const field = requiredText(time.field, 'Dataset time field', 128);
  const definition = fields.find(({ name }) => name === field);
  if (!definition) throw datasetError(`Dataset time field is not defined: ${field}.`);
  if (definition.type !== 'date') {
    throw datasetError(`Dataset time field "${field}" must use type "date" in schemaVersion 1.`);
  }
  if (time.type !== undefined && !readWord(time.type, ['date'])) {
    throw datasetError('Dataset time type must be date in schemaVersion 1.');
  }
  const weekStartsOn = isAbsent(time.weekStartsOn)
    ? 'monday'
    : readWord(time.weekStartsOn, WEEK_STARTS);
  if (!weekStartsOn) throw datasetError('Dataset time weekStartsOn must be monday or sunday.');
  const calendar = isAbsent(time.calendar) ? 'calendar' : readWord(time.calendar, CALENDARS);
  if (!calendar) throw datasetError('Dataset time calendar must be calendar or weekdays.');
  const sourceGranularity = readWord(time.sourceGranularity, DATASET_GRANULARITIES);
  if (!sourceGranularity) {
    throw datasetError('Dataset time sourceGranularity must be day, week, month, or quarter.');
  }
  const timezone = optionalText(time.timezone, 'Dataset time timezone', 128) || 'UTC';
  return { field, type: 'date', timezone, weekStartsOn, calendar, sourceGranularity };
}

function readFieldNames(
  value: unknown,
  label: string,
  fields: readonly DatasetField[],
): readonly string[] {
  if (!Array.isArray(value) || value.length === 0 || value.length > MAX_LISTED_FIELDS) {
    throw datasetError(`${label} must be a non-empty field-name array.`);
  }
  const names = value.map((name: unknown) => requiredText(name, label, 128));
  if (new Set(names).size < names.length) {
    throw datasetError(`${label} must not contain duplicates.`);
  }
  const undefinedName = names.find((name) => !fields.some((field) => field.name === name));
  if (undefinedName !== undefined) {
    throw datasetError(`${label} references an undefined field: ${undefinedName}.`);
  }
  return names;
}

function checkKeys(
  grain: readonly string[],
  primaryKey: readonly string[],
  time: DatasetTime,
  fields: readonly DatasetField[],
): void {
  if (!grain.includes(time.field)) {
    throw datasetError(`Dataset grain must include the time field "${time.field}".`);
  }
  if (!primaryKey.includes(time.field)) {
    throw datasetError(`Dataset primaryKey must include the time field "${time.field}".`);
  }
  const optionalKey = primaryKey.find((name) =>
    fields.some((field) => field.name === name && !field.required),
  );
  if (optionalKey !== undefined) {
    throw datasetError(`Primary key field "${optionalKey}" must set required to true.`);
  }
}

function checkRatios(fields: readonly DatasetField[]): void {
  for (const { name, rollup } of fields) {
    if (rollup?.op !== 'ratioOfSums') continue;
    for (const source of [rollup.numerator, rollup.denominator]) {
      if (!fields.some((field) => field.name === source && isNumericType(field.type))) {
        throw datasetError(
          `ratioOfSums field "${name}" references a missing or non-numeric field: ${source}.`,
        );
      }
    }
  }
}

function readFormat(value: unknown): DatasetFormat | '' {
  if (isAbsent(value)) return '';
  const format = readWord(value, DATA_FORMATS);
  if (!format) throw datasetError(`Unsupported dataset format: ${writtenValue(value)}.`);
  return format;
}

function readSkipBlankRows(
  { skipBlankRows = false }: JsonObject,
  fields: readonly DatasetField[],
): boolean {
  if (typeof skipBlankRows !== 'boolean') {
    throw datasetError('Dataset manifest skipBlankRows must be boolean.');
  }
  if (skipBlankRows && fields.length === 1) {
    throw datasetError('Dataset manifest skipBlankRows requires a non-time field.');
  }
  return skipBlankRows;
}
