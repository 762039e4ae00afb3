import { mkdir, mkdtemp, realpath, rm, symlink, truncate, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { SALES_MANIFEST } from '../testing/sales-manifest.js';
import { datasetDependencyFingerprint, loadDataset } from './datasets.js';

let folder: string;
let repoRoot: string;

beforeAll(async () => {
  folder = await realpath(await mkdtemp(path.join(os.tmpdir(), 'corvane-datasets-')));
});
afterAll(() => rm(folder, { recursive: true }));

beforeEach(async () => {
  repoRoot = await mkdtemp(path.join(folder, 'repo-'));
  await mkdir(path.join(repoRoot, 'docs'));
  await writeManifest('docs/sales.dataset.json');
  await write('docs/sales.csv', '\uFEFFdate,orders\r\n2024-01-01,5\r\n');
});

function write(file: string, text: string): Promise<void> {
  return writeFile(path.join(repoRoot, file), text);
}

function writeManifest(file: string, more: object = {}): Promise<void> {
  const manifest = { ...SALES_MANIFEST, ...more };
  return write(file, `\uFEFF${JSON.stringify(manifest)}`);
}

function load(datasetPath: string, documentPath = 'docs/report.md') {
  return loadDataset({ repoRoot, documentPath, datasetPath });
}

function fingerprint(...datasetPaths: string[]) {
  return datasetDependencyFingerprint({ repoRoot, documentPath: 'docs/report.md', datasetPaths });
}

test('paths start from the folder of the file that names them', async () => {
  const dataset = await load(' sales.dataset.json ');
  expect(dataset).toMatchObject({
    manifestPath: 'docs/sales.dataset.json',
    sourcePath: 'docs/sales.csv',
    rows: [{ date: '2024-01-01', orders: 5 }],
  });
  expect(await load('..\\docs\\sales.dataset.json', 'notes/a.md')).toBe(dataset);
});

test.each([
  ['/data/x.dataset.json', 'Dataset manifest must be a repository-relative file path.'],
  ['C:/x.dataset.json', 'Dataset manifest must be a repository-relative file path.'],
  [
    'https://example.org/x.dataset.json',
    'Dataset manifest must be a repository-relative file path.',
  ],
  ['sales.dataset.json?raw', 'Dataset manifest must be a repository-relative file path.'],
  ['sales.json', 'Dataset manifest must end with .dataset.json.'],
  [
    'none.dataset.json',
    'Dataset manifest is unavailable inside the current repository: none.dataset.json.',
  ],
  [
    '../../x.dataset.json',
    'Dataset manifest is unavailable inside the current repository: ../../x.dataset.json.',
  ],
  [
    'link.dataset.json',
    'Dataset manifest is unavailable inside the current repository: link.dataset.json.',
  ],
  ['folder.dataset.json', 'Dataset manifest must point to a file.'],
  ['broken.dataset.json', 'Dataset manifest must contain valid JSON.'],
  ['large.dataset.json', 'Dataset manifest exceeds the 262144 byte limit.'],
  ['lines.dataset.json', 'Dataset format must be csv, tsv, or json.'],
  ['huge.dataset.json', 'Dataset data exceeds the 20971520 byte limit.'],
])('refuses %s', async (reference, message) => {
  await writeFile(path.join(folder, 'x.dataset.json'), '{}');
  await symlink(path.join(folder, 'x.dataset.json'), path.join(repoRoot, 'docs/link.dataset.json'));
  await mkdir(path.join(repoRoot, 'docs/folder.dataset.json'));
  await write('docs/broken.dataset.json', '{');
  await write('docs/large.dataset.json', ' '.repeat(262_145));
  await writeManifest('docs/lines.dataset.json', { data: 'sales.ndjson' });
  await write('docs/sales.ndjson', '');
  await writeManifest('docs/huge.dataset.json', { data: 'huge.csv' });
  await write('docs/huge.csv', '');
  await truncate(path.join(repoRoot, 'docs/huge.csv'), 20_971_521);
  await expect(load(reference)).rejects.toMatchObject({
    message,
    statusCode: 400,
    code: 'dataset_invalid',
  });
});

test('a changed data file is read again', async () => {
  const first = await load('sales.dataset.json');
  expect(await load('sales.dataset.json')).toBe(first);
  await write('docs/sales.csv', 'date,orders\n2024-01-01,6\n2024-01-02,7');
  expect((await load('sales.dataset.json')).rows).toHaveLength(2);
});

test('sixteen datasets are kept, those used last', async () => {
  const others = Array.from({ length: 16 }, (_, index) => `${index}.dataset.json`);
  for (const other of others) await writeManifest(`docs/${other}`);
  const sales = await load('sales.dataset.json');
  for (const other of others.slice(1)) await load(other);
  expect(await load('sales.dataset.json')).toBe(sales);
  for (const other of others) await load(other);
  expect(await load('sales.dataset.json')).not.toBe(sales);
});

test('the fingerprint of a document follows its manifests and data files', async () => {
  expect(await fingerprint()).toBe('');
  expect(await fingerprint(' ')).toBe('');

  const seen = [await fingerprint('sales.dataset.json')];
  await load('sales.dataset.json');
  expect(await fingerprint(' sales.dataset.json', 'sales.dataset.json')).toBe(seen[0]);

  const changes = [
    () => write('docs/sales.csv', 'date,orders\n2024-01-01,12'),
    () => writeManifest('docs/sales.dataset.json', { data: 'other.csv' }),
    () => write('docs/other.csv', ''),
    () => write('docs/sales.dataset.json', '{'),
    () => write('docs/sales.dataset.json', 'null'),
    () => rm(path.join(repoRoot, 'docs/sales.dataset.json')),
  ];
  for (const change of changes) {
    await change();
    seen.push(await fingerprint('sales.dataset.json'));
  }
  expect(new Set(seen).size).toBe(changes.length + 1);
  expect(seen.every((hash) => /^[\da-f]{64}$/.test(hash))).toBe(true);
});
