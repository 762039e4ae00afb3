/*
 * Tests how the text of a data file becomes typed rows, and which error each kind of bad input
 * raises. Manifests go through the real validateManifest, so the parser gets the same normalised
 * fields as in use. The successful cases compare whole rows, while the failing ones pin the exact
 * message, including its row number.
 */
import { expect, test } from 'vitest';
import { validateManifest } from '../dataset-manifest.js';
import { parseDatasetRows } from './dataset-rows.js';

const date = { name: 'date', type: 'date', required: true };
const amount = { name: 'amount', type: 'decimal', numberFormat: 'comma-grouped' };

/**
 * Builds a daily dataset keyed by date. Entries in more are spread last, so they replace a default
 * as a whole: a new time object must bring its own field and granularity.
 */
function manifestOf(fields: readonly object[], more: object = {}) {
  return validateManifest({
    schemaVersion: 1,
    id: 'x',
    data: 'x.csv',
    grain: ['date'],
    primaryKey: ['date'],
    time: { field: 'date', sourceGranularity: 'day' },
    fields,
    ...more,
  });
}

test('cells are read as the types of their fields', () => {
  const manifest = manifestOf([
    date,
    amount,
    { name: 'count', type: 'integer' },
    { name: 'open', type: 'boolean' },
    { name: '__proto__', type: 'string' },
  ]);
  // Packs several edge cases together: a byte order mark before the first header, spaces around a
  // header, a quoted number with a comma, CRLF line ends, and a last record that stops after two
  // cells.
  const text =
    '\uFEFF__proto__,date, amount ,count,open\r\n' +
    ' a ,2024-01-01,"1,234.50",2.0,TRUE\r\n' +
    ',2024-01-02,-12,1e3,0\r\n' +
    'b,2024-01-03\r\n';
  const rows = parseDatasetRows(text, 'csv', manifest);
  // Entries are compared as lists to pin the order too, which follows the manifest and not the
  // header. They also show "__proto__" as an ordinary own field. Texts keep their spaces, and
  // empty or absent cells become null.
  expect(rows.map((row) => Object.entries(row))).toEqual([
    [
      ['date', '2024-01-01'],
      ['amount', 1234.5],
      ['count', 2],
      ['open', true],
      ['__proto__', ' a '],
    ],
    [
      ['date', '2024-01-02'],
      ['amount', -12],
      ['count', 1000],
      ['open', false],
      ['__proto__', null],
    ],
    [
      ['date', '2024-01-03'],
      ['amount', null],
      ['count', null],
      ['open', null],
      ['__proto__', 'b'],
    ],
  ]);
});

test('JSON rows keep their numbers and inherit no values', () => {
  const manifest = manifestOf([
    date,
    amount,
    { name: 'open', type: 'boolean' },
    { name: 'constructor', type: 'string' },
  ]);
  // The number 0.5 passes although the field asks for comma-grouped text, and 1 is read as true.
  // The row lacks "constructor", which must give null and not the function that plain objects
  // inherit.
  const text = '{"rows": [{"date": "2024-01-01", "amount": 0.5, "open": 1}]}';
  expect(parseDatasetRows(text, 'json', manifest)).toEqual([
    { date: '2024-01-01', amount: 0.5, open: true, constructor: null },
  ]);
});

test('mapped columns ignore the header and further cells', () => {
  const manifest = manifestOf([
    { ...date, sourceColumn: 3 },
    { ...amount, sourceColumn: 1 },
  ]);
  // Source columns count from 1, so 3 picks the date and 1 the amount. The header has an empty and
  // a repeated name, both of which would be refused if columns were matched by name, and the
  // record has a fourth cell beyond the header.
  expect(parseDatasetRows('a\t\ta\n5\tx\t2024-01-01\ty\n', 'tsv', manifest)).toEqual([
    { date: '2024-01-01', amount: 5 },
  ]);
  expect(() => parseDatasetRows('a,b\n5,x', 'csv', manifest)).toThrow(
    'Dataset field sourceColumn 3 exceeds the 2-column source header.',
  );
  // The unsupported mapping is reported ahead of the missing rows.
  expect(() => parseDatasetRows('[]', 'json', manifest)).toThrow(
    'Dataset field sourceColumn is supported only for CSV and TSV data.',
  );
});

test('rows that hold only their date are skipped, and not counted', () => {
  const manifest = manifestOf([date, amount], { skipBlankRows: true });
  // The first record has no amount and is skipped, so the bad "x" in the third record is reported
  // as row 2.
  expect(() =>
    parseDatasetRows('date,amount\n2024-01-01,\n2024-01-02,1\n2024-01-03,x', 'csv', manifest),
  ).toThrow('Dataset row 2 field "amount" must use comma-grouped number format.');
  // A cell holding just a space counts as blank.
  expect(() => parseDatasetRows('date,amount\n2024-01-01, ', 'csv', manifest)).toThrow(
    'Dataset data must contain at least one non-blank row.',
  );
});

// 2024-01-01 is a Monday, so it fails for weeks from Sunday, and 2024-01-02 fails for weeks from
// Monday. February 1 starts a month but no quarter.
test.each([
  ['week', 'monday', '2024-01-02', 'a monday week start'],
  ['week', 'sunday', '2024-01-01', 'a sunday week start'],
  ['month', '', '2024-01-02', 'the first day of a month'],
  ['quarter', '', '2024-02-01', 'the first day of a natural quarter'],
])('a %s of %s does not start on %s', (sourceGranularity, weekStartsOn, day, period) => {
  const time = { field: 'date', sourceGranularity, weekStartsOn };
  expect(() => parseDatasetRows(`date\n${day}`, 'csv', manifestOf([date], { time }))).toThrow(
    `Dataset row 1 time field "date" must be ${period}.`,
  );
});

test('rows are told apart by their typed keys', () => {
  const key = { type: 'string', required: true };
  const manifest = manifestOf([date, { ...key, name: 'a' }, { ...key, name: 'b' }], {
    primaryKey: ['date', 'a', 'b'],
  });
  // Joined with commas, all three keys would read alike. The first differs from the second in
  // where its parts divide, so the duplicate must be found at row 3, not at row 2.
  const text = 'date,a,b\n2024-01-01,"x,y",z\n2024-01-01,x,"y,z"\n2024-01-01,x,"y,z"';
  expect(() => parseDatasetRows(text, 'csv', manifest)).toThrow(
    'Dataset primaryKey is duplicated at row 3.',
  );
});

// Each entry gives the text, its format and the full message. In the case with too many values,
// row 1 also has an extra cell, but a blank one, which is tolerated; row 2 fails for its third
// cell. "Date" shows that header names are case-sensitive.
test.each<[string, 'csv' | 'json', string]>([
  ['date,amount', 'csv', 'Dataset data must contain at least one row.'],
  ['date,"a', 'csv', 'Delimited data contains an unterminated quoted field.'],
  ['date,\n2024-01-01,1', 'csv', 'Dataset data headers must not be empty.'],
  ['date, date\n2024-01-01,1', 'csv', 'Dataset data headers must be unique.'],
  ['date\n2024-01-01, \n2024-01-02,,1', 'csv', 'Dataset row 2 contains more values than headers.'],
  ['Date\n2024-01-01', 'csv', 'Dataset row 1 contains an undefined field: Date.'],
  ['date\n2024-02-30', 'csv', 'Dataset row 1 field "date" must be YYYY-MM-DD.'],
  ['amount\n5', 'csv', 'Dataset row 1 is missing required field "date".'],
  [
    'date,amount\n2024-01-01,"1234,567"',
    'csv',
    'Dataset row 1 field "amount" must use comma-grouped number format.',
  ],
  ['date,count\n2024-01-01,2.5', 'csv', 'Dataset row 1 field "count" must be integer.'],
  ['date,open\n2024-01-01,yes', 'csv', 'Dataset row 1 field "open" must be boolean.'],
  ['{', 'json', 'Dataset data must contain valid JSON.'],
  ['{"rows": {}}', 'json', 'JSON dataset data must be an array or an object with a rows array.'],
  ['[[]]', 'json', 'Dataset row 1 must be a JSON object.'],
  ['[{"date": "2024-01-01", "note": []}]', 'json', 'Dataset row 1 field "note" must be string.'],
])('refuses %j', (text, format, message) => {
  const manifest = manifestOf([
    date,
    amount,
    { name: 'count', type: 'integer' },
    { name: 'open', type: 'boolean' },
    { name: 'note', type: 'string' },
  ]);
  // Status and code are checked with the message, so that each refusal is reported as invalid data
  // and not as an internal failure.
  expect(() => parseDatasetRows(text, format, manifest)).toThrow(
    expect.objectContaining({ message, statusCode: 400, code: 'dataset_invalid' }),
  );
});
