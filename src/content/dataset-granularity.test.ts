import { expect, test } from 'vitest';
import {
  datasetGranularitiesForSource,
  datasetPeriodStartsBetween,
  isDatasetGranularity,
  isDatasetPeriodStart,
} from './dataset-granularity.js';

test('granularities are named in any case, with blanks around them', () => {
  expect([' Week ', 'hour', '', undefined].map(isDatasetGranularity)).toEqual([
    true,
    false,
    false,
    false,
  ]);
});

test('a source is only rolled up into views that are as coarse, finest first', () => {
  expect(datasetGranularitiesForSource('week', ['month', 'DAY', ' week'])).toEqual([
    'week',
    'month',
  ]);
  expect(datasetGranularitiesForSource(' Month ')).toEqual(['month', 'quarter']);
  expect(datasetGranularitiesForSource('month', ['day'])).toEqual([]);
  expect(datasetGranularitiesForSource('year')).toEqual([]);
});

test.each([
  ['2025-04-01', ['day', 'month', 'quarter']],
  ['2025-05-01', ['day', 'month']],
  ['2024-01-08', ['day', 'week']],
  ['2024-02-29', ['day']],
  ['0050-07-01', ['day', 'month', 'quarter']],
  ['2023-02-29', []],
  ['2024-13-01', []],
  ['2024-1-05', []],
])('%s starts a period of %j', (date, granularities) => {
  const started = ['day', 'week', 'month', 'quarter', 'hour'].filter((granularity) =>
    isDatasetPeriodStart(date, granularity),
  );
  expect(started).toEqual(granularities);
});

test('weeks start on Sunday when asked to', () => {
  expect(isDatasetPeriodStart('2024-01-07', 'week', 'Sunday')).toBe(true);
  expect(isDatasetPeriodStart('2024-01-08', 'week', 'sunday')).toBe(false);
});

test.each([
  ['2024-01-15', '2024-04-01', 'month', {}, ['2024-02-01', '2024-03-01', '2024-04-01']],
  ['2024-01-15', '2024-04-01', 'quarter', {}, ['2024-04-01']],
  ['2024-01-05', '2024-01-08', 'day', { calendar: 'weekdays' }, ['2024-01-05', '2024-01-08']],
  ['2024-01-06', '2024-01-07', 'day', { calendar: 'Weekdays' }, ['2024-01-06', '2024-01-07']],
  ['1969-12-24', '1970-01-05', 'week', {}, ['1969-12-29', '1970-01-05']],
  ['1969-12-24', '1970-01-05', 'week', { weekStartsOn: 'sunday' }, ['1969-12-28', '1970-01-04']],
  ['0099-12-02', '0100-01-01', 'month', {}, ['0100-01-01']],
  ['9999-12-30', '9999-12-31', 'day', {}, ['9999-12-30', '9999-12-31']],
  ['2024-02-01', '2024-01-01', 'month', {}, []],
  ['2024-02-30', '2024-04-01', 'month', {}, []],
])('from %s to %s by %s with %j', (from, to, granularity, rules, starts) => {
  expect(datasetPeriodStartsBetween(from, to, granularity, rules)).toEqual(starts);
});
