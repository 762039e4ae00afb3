import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { datasetQueryPayload } from './dataset-requests.js';

const request = {
  component: 'Chart',
  dataset: 'data/sales.dataset.json',
  attributes: { type: 'bar', title: 'Orders' },
  query: {},
  granularity: 'auto',
  granularityOptions: ['day', 'month'],
};

let root: string;

beforeAll(async () => {
  root = await mkdtemp(path.join(os.tmpdir(), 'corvane-dataset-requests-'));
  await mkdir(path.join(root, 'docs/data'), { recursive: true });
  await writeFile(path.join(root, 'docs/report.md'), '# Report\n');
  await writeFile(path.join(root, 'docs/report.txt'), 'Report\n');
  await writeFile(
    path.join(root, 'docs/data/sales.csv'),
    'date,orders\n2024-01-01,5\n2024-02-01,7',
  );
  await writeFile(
    path.join(root, 'docs/data/sales.dataset.json'),
    JSON.stringify({
      schemaVersion: 1,
      id: 'sales',
      data: 'sales.csv',
      grain: ['date'],
      primaryKey: ['date'],
      time: { field: 'date', sourceGranularity: 'month' },
      fields: [
        { name: 'date', type: 'date', required: true },
        { name: 'orders', type: 'integer', rollup: 'sum', label: 'Bestellungen' },
      ],
    }),
  );
});
afterAll(() => rm(root, { recursive: true }));

test('a view is answered with its component and what it covers', async () => {
  const chart = await datasetQueryPayload({ root }, 'docs/report.md', request);
  expect(chart.html).toContain('data-mdx-component="Chart"');
  expect(chart.html).toContain('2024-02\\nBestellungen: 7');
  expect(chart.meta).toMatchObject({
    granularity: 'month',
    manifestPath: 'docs/data/sales.dataset.json',
    sourcePath: 'docs/data/sales.csv',
  });

  const table = await datasetQueryPayload({ root }, 'docs/report.md', {
    ...request,
    component: 'DataTable',
  });
  expect(table.component).toBe('DataTable');
  expect(table.html).toContain('<th>Bestellungen</th>');
});

const { granularityOptions: _, ...incomplete } = request;
const attributes = (names: number) =>
  Object.fromEntries(Array.from({ length: names }, (_item, index) => [`a${index}`, '']));

test.each<[unknown, string]>([
  [null, 'Dataset query request has an invalid shape.'],
  [incomplete, 'Dataset query request has an invalid shape.'],
  [{ ...request, more: 1 }, 'Dataset query request has an invalid shape.'],
  [{ ...request, component: 'chart' }, 'External datasets support Chart and DataTable.'],
  [{ ...request, dataset: ' ' }, 'Dataset query requires a manifest path.'],
  [{ ...request, dataset: 'd'.repeat(513) }, 'Dataset query requires a manifest path.'],
  [
    { ...request, granularity: 'Week' },
    'Dataset granularity must be auto, day, week, month, or quarter.',
  ],
  ...[[], ['day', 'day'], ['auto'], 'day'].map((granularityOptions): [unknown, string] => [
    { ...request, granularityOptions },
    'Dataset granularityOptions must contain unique day, week, month, or quarter values.',
  ]),
  [{ ...request, attributes: [] }, 'Dataset component attributes must be an object.'],
  ...[
    { '1x': '' },
    { ['n'.repeat(65)]: '' },
    { a: 1 },
    { a: 'a'.repeat(2001) },
    attributes(41),
  ].map((refused): [unknown, string] => [
    { ...request, attributes: refused },
    'Dataset component attributes exceed the supported limits.',
  ]),
  [{ ...request, query: [] }, 'Dataset query must be an object.'],
  [
    { ...request, query: { from: 'q'.repeat(16_375) } },
    'Dataset query exceeds the supported size.',
  ],
])('refuses request %#', async (body, message) => {
  await expect(datasetQueryPayload({ root }, 'docs/report.md', body)).rejects.toMatchObject({
    message,
    statusCode: 400,
    code: 'dataset_request_invalid',
  });
});

test('limits are inclusive, and the query is checked after the dataset', async () => {
  const body = { ...request, attributes: attributes(40), query: { from: 'q'.repeat(16_373) } };
  await expect(datasetQueryPayload({ root }, 'docs/report.md', body)).rejects.toMatchObject({
    code: 'dataset_query_invalid',
  });
  await expect(
    datasetQueryPayload({ root }, 'docs/report.md', { ...body, dataset: 'x.dataset.json' }),
  ).rejects.toMatchObject({ code: 'dataset_invalid' });
  await expect(datasetQueryPayload({ root }, 'docs/report.txt', body)).rejects.toThrow(
    'Preview path must be a Markdown or MDX file: docs/report.txt',
  );
});
