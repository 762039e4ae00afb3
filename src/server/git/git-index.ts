import { isExternalCommandExit } from '../external-command.js';
import type { GitRunner } from './git-command.js';

export async function isIndexOfCommit(
  repoRoot: string,
  commit: string,
  gitRunner: GitRunner,
): Promise<boolean> {
  try {
    await gitRunner(repoRoot, ['diff-index', '--cached', '--quiet', commit]);
    return true;
  } catch (error) {
    if (isExternalCommandExit(error, 1)) return false;
    throw error;
  }
}

/**
 * Makes a commit's tree the index and leaves the files alone. What the user hid from Git stays
 * hidden; else the next sync would publish it.
 */
export async function resetIndex(
  repoRoot: string,
  commit: string,
  gitRunner: GitRunner,
): Promise<void> {
  // A lower-case letter before its path marks a file as assumed unchanged.
  const entries = async () =>
    (await gitRunner(repoRoot, ['ls-files', '-v', '-z'])).stdout.split('\0').filter(Boolean);
  const isHidden = (entry: string) => /^[a-z]/.test(entry);
  const hidden = new Set((await entries()).filter(isHidden).map((entry) => entry.slice(2)));
  await gitRunner(repoRoot, ['read-tree', '--reset', '-i', commit]);
  if (hidden.size === 0) return;
  const unhidden = (await entries())
    .filter((entry) => !isHidden(entry))
    .map((entry) => entry.slice(2))
    .filter((file) => hidden.has(file));
  if (unhidden.length === 0) return;
  await gitRunner(repoRoot, ['update-index', '--assume-unchanged', '--', ...unhidden]);
}
