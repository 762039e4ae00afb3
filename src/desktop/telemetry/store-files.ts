import { rm } from 'node:fs/promises';
import path from 'node:path';
import { isRecord } from '../../../public/json-value.js';
import { readJson } from '../../server/read-json.js';
import { moveWhenFree, writeNewFile } from '../files.js';
import { TELEMETRY_SCHEMA_VERSION } from './events.js';
import type { TelemetryStore } from './store.js';

export const STATE_FILE = 'telemetry-state.json';
const QUEUE_FILE = 'telemetry-queue.json';
/** Both at once, there only while they are written: what it holds belongs together. */
const CHECKPOINT_FILE = 'telemetry-checkpoint.json';

export async function readStoreFiles(
  folder: string,
): Promise<{ readonly state: unknown; readonly queue: unknown }> {
  const checkpoint = await readJson(path.join(folder, CHECKPOINT_FILE));
  if (
    isRecord(checkpoint) &&
    checkpoint.schemaVersion === TELEMETRY_SCHEMA_VERSION &&
    isRecord(checkpoint.state) &&
    isRecord(checkpoint.queue)
  ) {
    return { state: checkpoint.state, queue: checkpoint.queue };
  }
  const [state, queue] = await Promise.all(
    [STATE_FILE, QUEUE_FILE].map((name) => readJson(path.join(folder, name))),
  );
  return { state, queue };
}

/** A file that a kill left half written is written over: these are written all day. */
async function replaceStoreFile(file: string, text: string): Promise<void> {
  const beside = `${file}.tmp`;
  await rm(beside, { force: true });
  await writeNewFile(beside, text);
  await moveWhenFree(beside, file);
}

export async function writeStoreFiles(
  folder: string,
  { state, queue }: TelemetryStore,
): Promise<void> {
  const write = (name: string, content: object) =>
    replaceStoreFile(path.join(folder, name), `${JSON.stringify(content, null, 2)}\n`);
  await write(CHECKPOINT_FILE, { schemaVersion: TELEMETRY_SCHEMA_VERSION, state, queue });
  await write(QUEUE_FILE, queue);
  await write(STATE_FILE, state);
  await rm(path.join(folder, CHECKPOINT_FILE), { force: true }).catch(() => undefined);
}
