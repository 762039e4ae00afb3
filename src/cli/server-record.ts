import { mkdir, rename, rm, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { isRecord, type JsonObject, textField } from '../../public/json-value.js';
import { CORVANE_PRODUCT_SLUG } from '../product-identity.js';
import { sha256 } from '../server/hashes.js';
import { readJson } from '../server/read-json.js';
import { whenFree } from '../server/when-free.js';

/** The names under which servers of this product and its earlier versions introduce themselves. */
const SUPPORTED_APP_IDS: readonly unknown[] = [CORVANE_PRODUCT_SLUG, 'pallisk', 'tessen'];

/** Many systems share one temporary folder among all users; this one belongs to the user alone. */
const SERVER_RECORD_DIR = path.join(
  os.tmpdir(),
  process.getuid ? `${CORVANE_PRODUCT_SLUG}-${process.getuid()}` : CORVANE_PRODUCT_SLUG,
);
const LEGACY_SERVER_RECORD_DIRS = ['pallisk', 'tessen'].map((name) => path.join(os.tmpdir(), name));

/** What later launchers of a repository need to know about its server. */
export interface ServerRecord {
  readonly repoRoot: string;
  readonly port: number;
  readonly repoId: string;
}

/** Whether a health answer or a record tells of a server of this repository. */
export function sameRepositoryCorvane(value: unknown, repoRoot: string): value is JsonObject {
  return (
    isRecord(value) && SUPPORTED_APP_IDS.includes(value['app']) && value['repoRoot'] === repoRoot
  );
}

function recordName(repoRoot: string): string {
  return `${sha256(repoRoot)}.json`;
}

export async function writeServerRecord({ repoRoot, port, repoId }: ServerRecord): Promise<void> {
  const record = {
    app: CORVANE_PRODUCT_SLUG,
    repoRoot,
    port,
    repoId,
    pid: process.pid,
    entrypoint: process.argv[1] ?? '',
    startedAt: new Date().toISOString(),
  };
  const file = path.join(SERVER_RECORD_DIR, recordName(repoRoot));
  await mkdir(SERVER_RECORD_DIR, { recursive: true, mode: 0o700 });
  // Another launcher may read it at any moment; and it replaces a link instead of following it.
  const next = `${file}.${process.pid}`;
  await rm(next, { force: true });
  await writeFile(next, `${JSON.stringify(record, null, 2)}\n`, { flag: 'wx' });
  await whenFree(() => rename(next, file));
}

interface RecordedServer {
  readonly port: unknown;
  readonly pid: unknown;
  readonly repoId: string;
}

/** What was recorded about the repository's servers, whatever became of them. */
export async function readServerRecords(repoRoot: string): Promise<readonly RecordedServer[]> {
  const folders = [SERVER_RECORD_DIR, ...LEGACY_SERVER_RECORD_DIRS];
  const records = await Promise.all(
    folders.map((folder) => readJson(path.join(folder, recordName(repoRoot)))),
  );
  return records
    .filter((record) => sameRepositoryCorvane(record, repoRoot))
    .map(({ port, pid, repoId }) => ({ port, pid, repoId: textField(repoId) }));
}

export async function readServerRecord(
  repoRoot: string,
  port: number,
): Promise<RecordedServer | undefined> {
  return (await readServerRecords(repoRoot)).find((record) => record.port === port);
}
