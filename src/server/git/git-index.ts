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

/** A lower-case letter before its path marks a file as assumed unchanged. */
const HIDDEN_ENTRY = /^[a-z] /;

/**
 * Runs what rewrites the index. Git then shows changed files again that the user had hidden from
 * it, and the next sync would publish them; so they are hidden anew.
 */
export async function keepFilesHidden<Result>(
  repoRoot: string,
  gitRunner: GitRunner,
  rewriteIndex: () => Promise<Result>,
): Promise<Result> {
  const entries = async () =>
    (await gitRunner(repoRoot, ['ls-files', '-v', '-z'])).stdout.split('\0');
  const hidden = (await entries()).filter((entry) => HIDDEN_ENTRY.test(entry));
  const result = await rewriteIndex();
  if (hidden.length === 0) return result;

  const hiddenFiles = new Set(hidden.map((entry) => entry.slice(2)));
  const shown = (await entries())
    .filter((entry) => !HIDDEN_ENTRY.test(entry))
    .map((entry) => entry.slice(2))
    .filter((file) => hiddenFiles.has(file));
  if (shown.length > 0) {
    await gitRunner(repoRoot, ['update-index', '--assume-unchanged', '--', ...shown]);
  }
  return result;
}

/** Makes a commit's tree the index and leaves the files alone. */
export async function resetIndex(
  repoRoot: string,
  commit: string,
  gitRunner: GitRunner,
): Promise<void> {
  await keepFilesHidden(repoRoot, gitRunner, () =>
    gitRunner(repoRoot, ['read-tree', '--reset', '-i', commit]),
  );
}
