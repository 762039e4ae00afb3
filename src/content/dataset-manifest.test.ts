import { expect, test } from 'vitest';
import { validateManifest } from './dataset-manifest.js';

const date = { name: 'date', type: 'date', required: true };
const region = { name: 'region', type: 'string', required: true };
const orders = { name: 'orders', type: 'integer', rollup: 'sum' };
const time = { field: 'date', sourceGranularity: 'day' };
const manifest = {
  schemaVersion: 1,
  id: 'sales',
  data: 'sales.csv',
  grain: ['date', 'region'],
  primaryKey: ['date', 'region'],
  time,
  fields: [date, region, orders],
};

/** The manifest with one more field. */
function withField(field: object): object {
  return { ...manifest, fields: [...manifest.fields, field] };
}

test('a short manifest is filled with its defaults', () => {
  const defaults = {
    label: '',
    description: '',
    unit: '',
    rollup: null,
    sourceColumn: null,
    numberFormat: '',
  };
  expect(validateManifest(manifest)).toEqual({
    ...manifest,
    title: '',
    description: '',
    format: '',
    skipBlankRows: false,
    time: {
      ...time,
      type: 'date',
      timezone: 'UTC',
      weekStartsOn: 'monday',
      calendar: 'calendar',
    },
    fields: [
      { ...defaults, ...date },
      { ...defaults, ...region },
      { ...defaults, ...orders, required: false, rollup: { op: 'sum' } },
    ],
  });
});

test('texts are trimmed, words read in any case, numbers count as texts', () => {
  const read = validateManifest({
    ...manifest,
    id: 7,
    title: ' Sales ',
    format: ' CSV ',
    time: { ...time, weekStartsOn: 'Sunday', calendar: 'WEEKDAYS', sourceGranularity: ' Week' },
    fields: [
      { ...date, type: 'Date', sourceColumn: 3 },
      { ...region, sourceColumn: 1 },
      { ...orders, sourceColumn: 2, numberFormat: 'comma-grouped' },
      {
        name: 'share',
        type: 'number',
        sourceColumn: 4,
        rollup: { op: 'ratioOfSums', numerator: 'orders', denominator: ' share ', scale: '1e2' },
      },
    ],
  });
  expect(read).toMatchObject({ id: '7', title: 'Sales', format: 'csv' });
  expect(read.time).toMatchObject({
    weekStartsOn: 'sunday',
    calendar: 'weekdays',
    sourceGranularity: 'week',
  });
  expect(read.fields[2]?.numberFormat).toBe('comma-grouped');
  expect(read.fields[3]?.rollup).toEqual({
    op: 'ratioOfSums',
    numerator: 'orders',
    denominator: 'share',
    scale: 100,
  });
});

const ratio = { op: 'ratioOfSums', numerator: 'orders', denominator: 'orders' };

test.each<[unknown, string]>([
  [[manifest], 'Dataset manifest must be a JSON object.'],
  [{ ...manifest, schema: 1 }, 'Dataset manifest contains an unsupported key: schema.'],
  [{ ...manifest, schemaVersion: '1' }, 'Dataset manifest schemaVersion must be 1.'],
  [{ ...manifest, id: ' ' }, 'Dataset manifest id is required and must be at most 128 characters.'],
  [
    { ...manifest, data: 'a\0b' },
    'Dataset manifest data is required and must be at most 512 characters.',
  ],
  [{ ...manifest, fields: [] }, 'Dataset manifest fields must contain 1 to 100 definitions.'],
  [withField([]), 'Dataset field 4 must be a JSON object.'],
  [withField({ ...orders, kind: 1 }), 'Dataset field 4 contains an unsupported key: kind.'],
  [
    withField({ name: 'n'.repeat(129) }),
    'Dataset field 4 name is required and must be at most 128 characters.',
  ],
  [withField({ name: 'a,b' }), 'Dataset field name contains unsupported characters: a,b.'],
  [
    withField({ name: 'a\u200Bb' }),
    'Dataset field name contains unsupported characters: a\u200Bb.',
  ],
  [
    withField({ name: 'period' }),
    'Dataset field name "period" is reserved for rendered time buckets.',
  ],
  [withField(orders), 'Dataset field names must be unique: orders.'],
  [withField({ name: 'x', type: 'Text' }), 'Unsupported type for field "x": Text.'],
  [
    withField({ name: 'x', type: 'number', rollup: 'SUM' }),
    'Unsupported rollup for field "x": SUM.',
  ],
  [
    withField({ name: 'x', type: 'date', rollup: 'max' }),
    'Rollup max requires a numeric field: x.',
  ],
  [
    withField({ name: 'x', type: 'number', rollup: [] }),
    'Rollup for field "x" must be a JSON object.',
  ],
  [
    withField({ name: 'x', type: 'number', rollup: { ...ratio, of: 1 } }),
    'Rollup for field "x" contains unsupported keys.',
  ],
  [
    withField({ name: 'x', type: 'number', rollup: { op: 'sum' } }),
    'Unsupported rollup for field "x": sum.',
  ],
  [
    withField({ name: 'x', type: 'string', rollup: ratio }),
    'ratioOfSums requires a numeric result field: x.',
  ],
  [
    withField({ name: 'x', type: 'number', rollup: { ...ratio, scale: 'ten' } }),
    'ratioOfSums scale must be numeric for field "x".',
  ],
  [
    withField({ name: 'x', type: 'number', rollup: { op: 'ratioOfSums' } }),
    'Field "x" ratio numerator is required and must be at most 128 characters.',
  ],
  [
    withField({ name: 'x', type: 'number', rollup: { ...ratio, denominator: 'region' } }),
    'ratioOfSums field "x" references a missing or non-numeric field: region.',
  ],
  [
    withField({ name: 'x', type: 'number', sourceColumn: '4' }),
    'Field "x" sourceColumn must be an integer from 1 to 10000.',
  ],
  [
    withField({ name: 'x', type: 'number', numberFormat: 'dots' }),
    'Unsupported numberFormat for field "x": dots.',
  ],
  [
    withField({ name: 'x', type: 'date', numberFormat: 'comma-grouped' }),
    'numberFormat requires a numeric field: x.',
  ],
  [
    withField({ name: 'x', type: 'date', unit: 'u'.repeat(65) }),
    'Field "x" unit must be at most 64 characters.',
  ],
  [
    withField({ name: 'x', type: 'date', sourceColumn: 1 }),
    'Every dataset field must set sourceColumn when column mapping is used.',
  ],
  [
    { ...manifest, fields: manifest.fields.map((field) => ({ ...field, sourceColumn: 1 })) },
    'Dataset field sourceColumn values must be unique.',
  ],
  [{ ...manifest, time: null }, 'Dataset manifest time must be a JSON object.'],
  [
    { ...manifest, time: { ...time, zone: '' } },
    'Dataset manifest time contains an unsupported key: zone.',
  ],
  [{ ...manifest, time: { field: 'day' } }, 'Dataset time field is not defined: day.'],
  [
    { ...manifest, time: { field: 'region' } },
    'Dataset time field "region" must use type "date" in schemaVersion 1.',
  ],
  [
    { ...manifest, time: { ...time, type: 'datetime' } },
    'Dataset time type must be date in schemaVersion 1.',
  ],
  [
    { ...manifest, time: { ...time, weekStartsOn: 'friday' } },
    'Dataset time weekStartsOn must be monday or sunday.',
  ],
  [
    { ...manifest, time: { ...time, calendar: 'work' } },
    'Dataset time calendar must be calendar or weekdays.',
  ],
  [
    { ...manifest, time: { field: 'date' } },
    'Dataset time sourceGranularity must be day, week, month, or quarter.',
  ],
  [{ ...manifest, grain: 'date' }, 'Dataset manifest grain must be a non-empty field-name array.'],
  [{ ...manifest, grain: ['date', 'date'] }, 'Dataset manifest grain must not contain duplicates.'],
  [
    { ...manifest, primaryKey: ['date', 'shop'] },
    'Dataset manifest primaryKey references an undefined field: shop.',
  ],
  [{ ...manifest, grain: ['region'] }, 'Dataset grain must include the time field "date".'],
  [
    { ...manifest, primaryKey: ['region'] },
    'Dataset primaryKey must include the time field "date".',
  ],
  [
    { ...manifest, primaryKey: ['date', 'orders'] },
    'Primary key field "orders" must set required to true.',
  ],
  [{ ...manifest, format: 'XLS' }, 'Unsupported dataset format: XLS.'],
  [{ ...manifest, skipBlankRows: null }, 'Dataset manifest skipBlankRows must be boolean.'],
  [
    { ...manifest, fields: [date], grain: ['date'], primaryKey: ['date'], skipBlankRows: true },
    'Dataset manifest skipBlankRows requires a non-time field.',
  ],
  [
    { ...manifest, title: 't'.repeat(257) },
    'Dataset manifest title must be at most 256 characters.',
  ],
])('refuses %# with its message', (value, message) => {
  expect(() => validateManifest(value)).toThrow(
    expect.objectContaining({ message, statusCode: 400, code: 'dataset_invalid' }),
  );
});
