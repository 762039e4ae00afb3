import { createHash } from 'node:crypto';
import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { entryStatus } from '../../server/repository/entry-types.js';

/** Where the pages keep what they remember themselves. */
export const PAGE_STORAGE_FOLDERS = ['Local Storage', 'Session Storage'] as const;

/** All that a user-data folder holds of its user; the rest is made anew. */
export const DURABLE_PROFILE_ENTRIES = [
  'desktop-config.json',
  'desktop-config.backup.json',
  ...PAGE_STORAGE_FOLDERS,
] as const;

export interface ProfileFingerprint {
  readonly sha256: string;
  readonly fileCount: number;
}

/** The files of an entry, in the same order on every system; none when it is missing. */
async function filesOf(entry: string): Promise<readonly string[]> {
  const stats = entryStatus(entry);
  if (!stats) return [];
  if (stats.isSymbolicLink()) {
    throw new Error(`Profile migration cannot copy symbolic links: ${entry}`);
  }
  if (!stats.isDirectory()) return [entry];
  const files: string[] = [];
  for (const name of (await readdir(entry)).sort()) {
    files.push(...(await filesOf(path.join(entry, name))));
  }
  return files;
}

/** Tells whether anything in a profile has changed. */
export async function profileFingerprint(userDataDir: string): Promise<ProfileFingerprint> {
  const hash = createHash('sha256');
  let fileCount = 0;
  for (const entry of DURABLE_PROFILE_ENTRIES) {
    for (const file of await filesOf(path.join(userDataDir, entry))) {
      hash.update(`${path.relative(userDataDir, file)}\0`);
      hash.update(await readFile(file)).update('\0');
      fileCount += 1;
    }
  }
  return { sha256: hash.digest('hex'), fileCount };
}
