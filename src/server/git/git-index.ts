import path from 'node:path';
import { isExternalCommandExit } from '../external-command.js';
import { entryStatus } from '../repository/entry-types.js';
import { type GitRunner, literalPath } from './git-command.js';
import { pathsFromFile, withTextFile } from './git-text-file.js';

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

/**
 * The files that a commit has and that the user took out of the index but kept, such as one with a
 * password.
 */
export async function filesTakenOut(
  repoRoot: string,
  commit: string,
  gitRunner: GitRunner,
): Promise<string[]> {
  const options = ['--cached', '--name-only', '--no-renames', '--diff-filter=D', '-z'];
  const { stdout } = await gitRunner(repoRoot, ['diff-index', ...options, commit]);
  return stdout
    .split('\0')
    .filter((file) => entryStatus(path.join(repoRoot, file))?.isDirectory() === false);
}

export async function takeOutOfIndex(
  repoRoot: string,
  files: readonly string[],
  gitRunner: GitRunner,
): Promise<void> {
  if (files.length === 0) return;
  await withTextFile(files.map(literalPath).join('\0'), (list) =>
    gitRunner(repoRoot, [
      'rm',
      '--cached',
      '--force',
      '--quiet',
      '--ignore-unmatch',
      ...pathsFromFile(list),
    ]),
  );
}

/**
 * Makes another commit's tree the index and leaves the files alone. What the user took out of the
 * index stays out: tracked again, the next sync would publish it.
 */
export async function moveIndex(
  repoRoot: string,
  { from, to }: { readonly from: string; readonly to: string },
  gitRunner: GitRunner,
): Promise<void> {
  const takenOut = await filesTakenOut(repoRoot, from, gitRunner);
  await keepFilesHidden(repoRoot, gitRunner, () =>
    gitRunner(repoRoot, ['read-tree', '--reset', '-i', to]),
  );
  await takeOutOfIndex(repoRoot, takenOut, gitRunner);
}
