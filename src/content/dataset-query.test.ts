import { describe, expect, test } from 'vitest';
import { datasetPeriodStartsBetween } from './dataset-granularity.js';
import { validateManifest } from './dataset-manifest.js';
import { queryDataset } from './dataset-query.js';
import type { DatasetRow } from './datasets/dataset-rows.js';
import { withShortAverages } from './datasets/rollups.js';

const fields = [
  { name: 'date', type: 'date', required: true, label: 'Day' },
  { name: 'region', type: 'string', required: true },
  { name: 'orders', type: 'integer', rollup: 'sum', label: 'Orders' },
  { name: 'visits', type: 'integer', rollup: 'max' },
  { name: 'mean', type: 'number', rollup: 'avg' },
  { name: 'least', type: 'number', rollup: 'min' },
  { name: 'notes', type: 'string', rollup: 'count' },
  { name: 'stock', type: 'integer', rollup: 'last' },
  {
    name: 'rate',
    type: 'decimal',
    rollup: { op: 'ratioOfSums', numerator: 'orders', denominator: 'visits', scale: 100 },
  },
  { name: 'open', type: 'boolean' },
];

function manifestOf(sourceGranularity: string, time: object = {}) {
  return validateManifest({
    schemaVersion: 1,
    id: 'sales',
    title: 'Sales',
    data: 'sales.csv',
    grain: ['date', 'region'],
    primaryKey: ['date', 'region'],
    time: { field: 'date', sourceGranularity, ...time },
    fields,
  });
}

const EMPTY_ROW = Object.fromEntries(fields.map(({ name }) => [name, null]));

function row(date: string, values: DatasetRow = {}): DatasetRow {
  return { ...EMPTY_ROW, date, region: 'eu', ...values };
}

/** One order for every source period. */
function series(from: string, to: string, granularity: string, time: object = {}) {
  const manifest = manifestOf(granularity, time);
  const dates = datasetPeriodStartsBetween(from, to, granularity, manifest.time);
  return { manifest, rows: dates.map((date) => row(date, { orders: 1 })) };
}

describe('the view', () => {
  // 200 days from a Monday
  const daily = series('2024-01-01', '2024-07-18', 'day');

  test('of a chart is the finest that stays readable', () => {
    const { meta } = queryDataset({ ...daily, component: 'Chart' });
    expect(meta).toMatchObject({
      availableGranularities: ['week', 'month', 'quarter'],
      densityLimitedGranularities: ['day'],
      granularity: 'week',
    });
  });

  test('of a table may be as fine as the source', () => {
    const { meta } = queryDataset({ ...daily, component: 'DataTable' });
    expect(meta).toMatchObject({ granularity: 'day', densityLimitedGranularities: [] });
    expect(meta.availableGranularities).toEqual(['day', 'week', 'month', 'quarter']);
  });

  test.each([
    ['day', 'week'],
    [' Month', 'month'],
  ])('asked for as %j is %s', (granularity, view) => {
    const { meta } = queryDataset({ ...daily, component: 'Chart', granularity });
    expect(meta.granularity).toBe(view);
  });

  test('is the coarsest offered one when none is readable', () => {
    const { meta } = queryDataset({
      ...series('2020-01-01', '2024-12-31', 'day'),
      component: 'Chart',
      granularityOptions: ['Week', 'day'],
    });
    expect(meta).toMatchObject({
      availableGranularities: ['week'],
      densityLimitedGranularities: ['day'],
    });
  });
});

describe('weeks in a month view', () => {
  test('leave out the months at the ends that lack some', () => {
    const weekly = series('2024-01-08', '2024-03-18', 'week');
    const { rows, meta } = queryDataset({
      ...weekly,
      component: 'DataTable',
      attributes: { columns: 'date,orders' },
      granularity: 'month',
    });
    expect(rows).toEqual([{ date: '2024-02', orders: 5 }]);
    expect(meta).toMatchObject({
      omittedBoundaryPeriodCount: 2,
      omittedBoundaryPeriods: ['2024-01', '2024-03'],
      partialPeriodCount: 0,
    });
  });

  test('fail when no month is whole', () => {
    expect(() =>
      queryDataset({
        ...series('2024-01-08', '2024-01-15', 'week'),
        component: 'DataTable',
        granularity: 'month',
      }),
    ).toThrow('Dataset query has no complete month periods after omitting incomplete boundary');
  });
});

describe('coverage', () => {
  test('a week that begins before the data is partial but shown', () => {
    const { rows, meta } = queryDataset({
      ...series('2024-01-03', '2024-01-14', 'day'),
      component: 'Chart',
      granularity: 'week',
    });
    expect(rows.map(({ date }) => date)).toEqual(['2024-01-01', '2024-01-08']);
    expect(meta.partialPeriods).toEqual(['2024-01-01']);
  });

  test('weekends are not missing from a weekday series, and count as partial when there', () => {
    const { manifest, rows } = series('2024-01-01', '2024-01-12', 'day', { calendar: 'weekdays' });
    const { meta } = queryDataset({
      manifest,
      rows: [...rows, row('2024-01-06')],
      component: 'DataTable',
    });
    expect(meta).toMatchObject({ missingPeriodCount: 0, partialPeriods: ['2024-01-06'] });
  });

  test('periods between the last row and the asked end are missing', () => {
    const { meta } = queryDataset({
      ...series('2024-01-01', '2024-02-01', 'month'),
      component: 'DataTable',
      attributes: { to: '2024-01-01' },
      query: { to: ' 2026-01-01 ' },
    });
    expect(meta).toMatchObject({
      from: '2024-01-01',
      to: '2026-01-01',
      dataThrough: '2024-02-01',
      missingPeriodCount: 23,
      missingDateCount: 23,
    });
    expect(meta.missingPeriods).toHaveLength(20);
    expect(meta.missingPeriods[0]).toBe('2024-03-01');
  });
});

test('fields are rolled up as the manifest says', () => {
  const { rows, attributes } = queryDataset({
    manifest: manifestOf('day'),
    rows: [
      row('2024-05-02', { orders: 1, visits: 4, mean: 1, least: 3, notes: 'a', stock: 7 }),
      row('2024-04-30', { orders: 2, visits: 6, mean: 2, least: -1, stock: 9 }),
      row('2024-08-01', { orders: 5, visits: 0 }),
    ],
    component: 'DataTable',
    granularity: 'quarter',
  });
  expect(rows).toEqual([
    { date: '2024-Q2', orders: 3, visits: 6, mean: 1.5, least: -1, notes: 1, stock: 7, rate: 30 },
    {
      date: '2024-Q3',
      orders: 5,
      visits: 0,
      mean: null,
      least: null,
      notes: 0,
      stock: null,
      rate: null,
    },
  ]);
  expect(attributes).toEqual({
    columns: 'date,orders,visits,mean,least,notes,stock,rate',
    columnLabels: {
      date: 'Day',
      orders: 'Orders',
      visits: 'visits',
      mean: 'mean',
      least: 'least',
      notes: 'notes',
      stock: 'stock',
      rate: 'rate',
    },
  });
});

test('a sum has no more decimals than its data, whatever they add up to', () => {
  const cents = Array.from({ length: 1000 }, (_, index) => (index * 7919) % 3001);
  const rows = cents.map((amount, index) =>
    row('2024-01-01', { region: `r${index}`, price: amount / 100, count: index % 2 ? 0.1 : -0.1 }),
  );
  const field = (name: string, rollup: unknown) => ({ name, type: 'number', rollup });
  const manifest = validateManifest({
    ...manifestOf('month'),
    fields: [
      ...fields.slice(0, 2),
      field('price', 'sum'),
      field('count', 'sum'),
      field('each', { op: 'ratioOfSums', numerator: 'price', denominator: 'count' }),
    ],
  });
  const total = cents.reduce((sum, amount) => sum + amount, 0) / 100;
  const answer = queryDataset({ manifest, rows, component: 'DataTable' });
  expect(answer.rows).toEqual([{ date: '2024-01', price: total, count: 0, each: null }]);
});

test.each([
  [20 / 7, 2.8571],
  [8_000_000 / 7, 1_142_857.14],
  [0.02 / 7, 0.0028571],
  [12_345_678.91, 12_345_678.91],
  [1 / 4, 0.25],
])('an average of %j shows as %j, and a figure of the data as it is', (value, shown) => {
  const { fields: all } = manifestOf('day');
  const rows = [{ mean: value, rate: value, least: value }];
  expect(withShortAverages(rows, all)).toEqual([{ mean: shown, rate: shown, least: value }]);
});

test('a chart draws the series that it names, else every numeric field with a rollup', () => {
  const dataset = series('2024-01-01', '2024-01-02', 'day');
  const named = queryDataset({
    ...dataset,
    component: 'Chart',
    attributes: {
      x: ' period ',
      series: '',
      y: 'orders, date',
      lines: 'rate,orders',
      rateLabel: '',
    },
  });
  expect(named.attributes).toEqual({
    x: 'period',
    series: '',
    y: 'orders, date',
    lines: 'rate,orders',
    rateLabel: '',
    ordersLabel: 'Orders',
  });
  expect(named.rows[0]).toEqual({ period: '2024-01-01', orders: 1, rate: null });

  const unnamed = queryDataset({ ...dataset, component: 'Chart', attributes: { series: 'date' } });
  expect(unnamed.attributes).toMatchObject({
    x: 'date',
    series: 'orders,visits,mean,least,stock,rate',
    dateLabel: 'Day',
  });
});

describe('filters', () => {
  const manifest = manifestOf('day');
  const rows = [
    row('2024-01-03', { orders: 5, open: true }),
    row('2024-01-01', { orders: null, open: false }),
    row('2024-01-02', { orders: 7, region: 'us' }),
  ];
  const datesWhere = (...where: object[]) =>
    queryDataset({ manifest, rows, component: 'DataTable', query: { where } }).rows.map(
      ({ date }) => date,
    );

  test.each([
    [{ field: 'orders', value: ' 5 ' }, ['2024-01-03']],
    [{ field: 'orders', value: null }, ['2024-01-01']],
    [{ field: 'orders', op: 'notIn', value: [5, 7] }, ['2024-01-01']],
    [{ field: 'region', op: 'notEq', value: 'us' }, ['2024-01-01', '2024-01-03']],
    [{ field: 'open', op: 'in', value: ['TRUE', null] }, ['2024-01-02', '2024-01-03']],
    [{ field: 'date', op: '', value: '2024-01-02' }, ['2024-01-02']],
  ])('%j keeps %j', (filter, dates) => {
    expect(datesWhere(filter)).toEqual(dates);
  });

  test('all must hold', () => {
    expect(
      datesWhere({ field: 'orders', op: 'notEq', value: 5 }, { field: 'region', value: 'us' }),
    ).toEqual(['2024-01-02']);
  });
});

test.each([
  [{ from: '2024-01-02' }, ['2024-01-02', '2024-01-03']],
  [{ to: '2024-01-02' }, ['2024-01-01', '2024-01-02']],
])('the range %j includes its end', (query, dates) => {
  const daily = series('2024-01-01', '2024-01-03', 'day');
  const { rows } = queryDataset({ ...daily, component: 'DataTable', query });
  expect(rows.map(({ date }) => date)).toEqual(dates);
});

test('a field that needs one row for each date works once the rest is filtered out', () => {
  const manifest = manifestOf('day');
  const rows = ['eu', 'us'].map((region) => row('2024-01-01', { region, stock: 3, open: true }));
  const query = (columns: string, where: object[], granularity = 'day') =>
    queryDataset({
      manifest,
      rows,
      component: 'DataTable',
      attributes: { columns },
      query: { where },
      granularity,
    }).rows;
  const us = [{ field: 'region', value: 'us' }];
  expect(query('stock,open', us)).toEqual([{ stock: 3, open: true }]);
  expect(() => query('stock', [])).toThrow(
    'Field "stock" uses last, but multiple rows share a date; filter the dataset to one series before aggregating.',
  );
  expect(() => query('open', [])).toThrow(
    'Field "open" needs a rollup before it can be shown in day view.',
  );
  expect(() => query('open', us, 'week')).toThrow('in week view.');
});

test('values of one date are added by key, with numbers in texts compared by value', () => {
  const rows = [
    row('2024-01-01', { region: 'r10', mean: 1 }),
    row('2024-01-01', { region: 'r9', mean: 1e16 }),
    row('2024-01-01', { region: 'r2', mean: -1e16 }),
  ];
  const result = queryDataset({
    manifest: manifestOf('day'),
    rows,
    component: 'DataTable',
    attributes: { columns: 'mean' },
  });
  expect(result.rows).toEqual([{ mean: 1 / 3 }]);
  expect(rows.map(({ region }) => region)).toEqual(['r10', 'r9', 'r2']);
});

const monthly = series('2024-01-01', '2024-03-01', 'month');
const where = (...filters: unknown[]) => ({ query: { where: filters } });

test.each<[object, string]>([
  [{ query: [] }, 'Dataset query must be a JSON object.'],
  [{ query: { form: 1 } }, 'Unsupported dataset query key: form.'],
  [{ granularityOptions: [] }, 'granularityOptions must contain at least one time view.'],
  [{ granularityOptions: ['hour'] }, 'granularityOptions supports day, week, month, and quarter.'],
  [
    { granularityOptions: ['day'] },
    'granularityOptions does not include a view supported by month source data.',
  ],
  [{ granularity: 'Year' }, 'Unsupported granularity: Year.'],
  [
    { granularity: 'Week' },
    'week view is unavailable for month source data. Available: month, quarter.',
  ],
  [{ attributes: { x: 'region' } }, 'Dataset charts must use x="date" or x="period".'],
  [{ attributes: { series: 'sales' } }, 'Unknown dataset field: sales.'],
  [{ query: { from: 2024 } }, 'Dataset query from must be YYYY-MM-DD.'],
  [{ attributes: { to: '2024-13-01' } }, 'Dataset query to must be YYYY-MM-DD.'],
  [{ query: { from: '2024-02-01', to: '2024-01-01' } }, 'Dataset query from must not be after to.'],
  [
    { query: { from: '2024-01-02' } },
    'Dataset query from must identify a month source period start.',
  ],
  [
    where(...Array.from({ length: 11 }, () => ({ field: 'region', value: 'eu' }))),
    'Dataset query where must contain at most 10 filters.',
  ],
  [where('region'), 'Each dataset filter must be an object.'],
  [where({ field: 'region', is: 1 }), 'Dataset filters support only field, op, and value.'],
  [where({ field: 'shop', value: 1 }), 'Unknown filter field: shop.'],
  [where({ field: 'region', op: 'EQ', value: 1 }), 'Unsupported filter operator: EQ.'],
  [where({ field: 'region', op: 'in', value: 'eu' }), 'in filters require 1 to 100 values.'],
  [where({ field: 'orders', value: 5.5 }), 'Filter value for "orders" must be integer.'],
  [where({ field: 'open', value: 1 }), 'Filter value for "open" must be boolean.'],
  [where({ field: 'date', value: '2024' }), 'Filter value for "date" must be YYYY-MM-DD.'],
  [where({ field: 'region', value: 'EU' }), 'Dataset query returned no rows.'],
  [{ query: { to: '2054-01-01' } }, 'Dataset query range must not exceed 10000 days.'],
])('refuses %j', (input, message) => {
  expect(() => queryDataset({ ...monthly, component: 'Chart', ...input })).toThrow(
    expect.objectContaining({ message, statusCode: 400, code: 'dataset_query_invalid' }),
  );
});

test('refuses more output rows than a page can show', () => {
  const { manifest, rows } = series('2001-01-01', '2014-12-31', 'day');
  expect(() => queryDataset({ manifest, rows, component: 'DataTable' })).toThrow(
    'Dataset query produces 5113 rows; narrow the time range below 5000.',
  );
});
