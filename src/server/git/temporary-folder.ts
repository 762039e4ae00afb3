import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { discardFolder } from '../when-free.js';

/** Lends a folder for what Git reads from files, or for an index that is not the user's own. */
export async function withTemporaryFolder<Result>(
  use: (folder: string) => Promise<Result>,
): Promise<Result> {
  const folder = await mkdtemp(path.join(tmpdir(), 'corvane-git-'));
  try {
    return await use(folder);
  } finally {
    await discardFolder(folder);
  }
}
