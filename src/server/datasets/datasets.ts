import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { isRecord } from '../../../public/json-value.js';
import {
  DATA_FORMATS,
  type DatasetFormat,
  type DatasetManifest,
  validateManifest,
} from '../../content/dataset-manifest.js';
import { type DatasetRow, parseDatasetRows } from '../../content/datasets/dataset-rows.js';
import { datasetError, parseDatasetJson } from '../../content/datasets/manifest-values.js';
import { sha256 } from '../hashes.js';
import { type ReferencedFile, resolveDatasetReference } from './dataset-references.js';

const MANIFEST = { label: 'Dataset manifest', expectedSuffix: '.dataset.json' };
const DATA = { label: 'Dataset data' };
const MAX_MANIFEST_BYTES = 256 * 1024;
const MAX_DATA_BYTES = 20 * 1024 * 1024;
const CACHE_MAX_ENTRIES = 16;

interface DatasetLocation {
  readonly repoRoot: string;
  readonly documentPath: string;
  /** The manifest as the document refers to it. */
  readonly datasetPath: string;
}

interface LoadedDataset {
  readonly manifest: DatasetManifest;
  readonly rows: readonly DatasetRow[];
  readonly manifestPath: string;
  readonly sourcePath: string;
}

interface CacheEntry {
  /** Changes with either file, so that an unchanged one is never read again. */
  readonly fingerprint: string;
  readonly dataset: LoadedDataset;
}

/** By the manifest's real path, the least recently used first. */
const cache = new Map<string, CacheEntry>();

export async function loadDataset(location: DatasetLocation): Promise<LoadedDataset> {
  const { file, content } = await readManifest(location);
  const manifest = validateManifest(content);
  const source = await resolveDatasetReference(
    location.repoRoot,
    file.relativePath,
    manifest.data,
    DATA,
  );
  checkSize(source, MAX_DATA_BYTES, DATA.label);
  const format = manifest.format || formatOf(source.absolutePath);

  const fingerprint = [file, source]
    .map((part) => `${part.relativePath}:${statusText(part)}`)
    .join(':');
  const known = cache.get(file.absolutePath);
  if (known?.fingerprint === fingerprint) {
    remember(file.absolutePath, known);
    return known.dataset;
  }
  const text = await readFile(source.absolutePath, 'utf8');
  const dataset = {
    manifest,
    rows: parseDatasetRows(text, format, manifest),
    manifestPath: file.relativePath,
    sourcePath: source.relativePath,
  };
  remember(file.absolutePath, { fingerprint, dataset });
  return dataset;
}

function remember(manifestPath: string, entry: CacheEntry): void {
  cache.delete(manifestPath);
  cache.set(manifestPath, entry);
  for (const leastRecent of cache.keys()) {
    if (cache.size <= CACHE_MAX_ENTRIES) break;
    cache.delete(leastRecent);
  }
}

async function readManifest({ repoRoot, documentPath, datasetPath }: DatasetLocation) {
  const file = await resolveDatasetReference(repoRoot, documentPath, datasetPath, MANIFEST);
  checkSize(file, MAX_MANIFEST_BYTES, MANIFEST.label);
  const text = await readFile(file.absolutePath, 'utf8');
  return { file, content: parseDatasetJson(text, MANIFEST.label) };
}

function checkSize({ fileStat }: ReferencedFile, limit: number, label: string): void {
  if (fileStat.size > limit) throw datasetError(`${label} exceeds the ${limit} byte limit.`);
}

function formatOf(dataPath: string): DatasetFormat {
  const extension = path.extname(dataPath).slice(1).toLowerCase();
  const format = DATA_FORMATS.find((candidate) => candidate === extension);
  if (!format) throw datasetError('Dataset format must be csv, tsv, or json.');
  return format;
}

function statusText({ fileStat }: ReferencedFile): string {
  return `${fileStat.size}:${fileStat.mtimeMs}:${fileStat.ctimeMs}`;
}

/** Changes whenever a dataset of the document changes, also from or to a broken one. */
export async function datasetDependencyFingerprint({
  repoRoot,
  documentPath,
  datasetPaths,
}: Omit<DatasetLocation, 'datasetPath'> & {
  readonly datasetPaths: readonly string[];
}): Promise<string> {
  const references = new Set(datasetPaths.map((datasetPath) => datasetPath.trim()));
  references.delete('');
  if (references.size === 0) return '';
  const entries = await Promise.all(
    [...references]
      .sort()
      .map((datasetPath) => dependencyEntry({ repoRoot, documentPath, datasetPath })),
  );
  return sha256(JSON.stringify(entries));
}

async function dependencyEntry(location: DatasetLocation): Promise<readonly string[]> {
  const { repoRoot, datasetPath } = location;
  try {
    const { file, content } = await readManifest(location);
    const entry = [datasetPath, file.relativePath, statusText(file)];
    const data = isRecord(content) ? content.data : undefined;
    if (typeof data !== 'string' || data === '') return [...entry, 'missing-data'];
    const source = await resolveDatasetReference(repoRoot, file.relativePath, data, DATA);
    return [...entry, source.relativePath, statusText(source)];
  } catch (error) {
    return [datasetPath, 'error', (error instanceof Error && error.message) || 'unknown'];
  }
}
