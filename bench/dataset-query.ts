import { validateManifest } from '../src/content/dataset-manifest.js';
import { queryDataset } from '../src/content/dataset-query.js';
import { parseDatasetRows, type DatasetRow } from '../src/content/datasets/dataset-rows.js';
import { type Benchmark, medianTime, timeRatio } from './benchmark.js';

const ROWS = 250_000;
const REGIONS = 100;
/** So many that the machine's other work does not count. */
const RUNS = 50;

function dataset() {
  const manifest = validateManifest({
    schemaVersion: 1,
    id: 'sales',
    data: 'sales.csv',
    grain: ['date', 'region'],
    primaryKey: ['date', 'region'],
    time: { field: 'date', sourceGranularity: 'day' },
    fields: [
      { name: 'date', type: 'date', required: true },
      { name: 'region', type: 'string', required: true },
      { name: 'orders', type: 'integer', rollup: 'sum' },
      { name: 'revenue', type: 'decimal', rollup: 'sum' },
    ],
  });
  const lines = Array.from({ length: ROWS }, (_, index) => {
    const day = new Date(Date.UTC(2018, 0, 1 + Math.floor(index / REGIONS)));
    return `${day.toISOString().slice(0, 10)},region-${index % REGIONS},${index % 977},${index / 7}`;
  });
  const text = ['date,region,orders,revenue', ...lines].join('\n');
  return { manifest, rows: parseDatasetRows(text, 'csv', manifest) };
}

function plainLoop(rows: readonly DatasetRow[]): number {
  let sum = 0;
  for (const row of rows) {
    if (row.region !== 'region-7' && typeof row.revenue === 'number') sum += row.revenue;
  }
  return sum;
}

export const datasetQuery: Benchmark = {
  name: 'A chart of 250,000 dataset rows against a plain loop over them',
  goal: 'under 3 times',
  async measure() {
    const { manifest, rows } = dataset();
    const loop = await medianTime(() => plainLoop(rows), RUNS);
    const query = await medianTime(
      () =>
        queryDataset({
          manifest,
          rows,
          component: 'Chart',
          attributes: { series: 'revenue' },
          query: { where: [{ field: 'region', op: 'notEq', value: 'region-7' }] },
        }),
      RUNS,
    );
    const { ratio, text } = timeRatio(query, loop);
    return { result: text, ok: ratio < 3 };
  },
};
