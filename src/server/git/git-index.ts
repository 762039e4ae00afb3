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

/**
 * Files whose content the user keeps from Git, such as one with a password. Only the index knows of
 * them: when it is written anew, Git tracks them again, and the next sync would publish them.
 */
export interface PrivateFiles {
  /** Tracked, but assumed to be unchanged. */
  readonly hidden: readonly string[];
  /** Taken out of the index, not from the disk. */
  readonly takenOut: readonly string[];
}

export async function filesTakenOut(repoRoot: string, gitRunner: GitRunner): Promise<string[]> {
  const options = ['--cached', '--name-only', '--no-renames', '--diff-filter=D', '-z'];
  const { stdout } = await gitRunner(repoRoot, ['diff-index', ...options, 'HEAD', '--']);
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
  const remove = ['rm', '--cached', '--force', '--quiet', '--ignore-unmatch'];
  await withTextFile(files.map(literalPath).join('\0'), (list) =>
    gitRunner(repoRoot, [...remove, ...pathsFromFile(list)]),
  );
}

async function hiddenFiles(repoRoot: string, gitRunner: GitRunner): Promise<string[]> {
  const entries = (await gitRunner(repoRoot, ['ls-files', '-v', '-z'])).stdout.split('\0');
  // A lower-case letter before its path marks a file as assumed unchanged.
  return entries.filter((entry) => /^[a-z] /.test(entry)).map((entry) => entry.slice(2));
}

async function hideFiles(
  repoRoot: string,
  files: readonly string[],
  gitRunner: GitRunner,
): Promise<void> {
  if (files.length === 0) return;
  const tracked = (await gitRunner(repoRoot, ['ls-files', '-z'])).stdout.split('\0');
  const wanted = new Set(files);
  const present = tracked.filter((file) => wanted.has(file));
  await gitRunner(repoRoot, ['update-index', '--assume-unchanged', '--', ...present]);
}

export async function readPrivateFiles(
  repoRoot: string,
  gitRunner: GitRunner,
): Promise<PrivateFiles> {
  const [hidden, takenOut] = await Promise.all([
    hiddenFiles(repoRoot, gitRunner),
    filesTakenOut(repoRoot, gitRunner),
  ]);
  return { hidden, takenOut };
}

/** Tells Git again, after it wrote the index, what it has to leave alone. */
export async function keepPrivate(
  repoRoot: string,
  { hidden, takenOut }: PrivateFiles,
  gitRunner: GitRunner,
): Promise<void> {
  await takeOutOfIndex(repoRoot, takenOut, gitRunner);
  await hideFiles(repoRoot, hidden, gitRunner);
}

/** Makes a commit's tree the index, and leaves the files on disk as they are. */
export async function replaceIndex(
  repoRoot: string,
  commit: string,
  privateFiles: PrivateFiles,
  gitRunner: GitRunner,
): Promise<void> {
  await gitRunner(repoRoot, ['read-tree', '--reset', '-i', commit]);
  await keepPrivate(repoRoot, privateFiles, gitRunner);
}
