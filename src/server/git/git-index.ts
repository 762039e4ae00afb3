import { constants } from 'node:fs';
import { copyFile, stat, utimes } from 'node:fs/promises';
import path from 'node:path';
import { entryStatus } from '../repository/entry-types.js';
import type { GitCommandRunner, GitRunner } from './git-command.js';

/**
 * Files whose content the user keeps from Git, such as one with a password. Only the index knows of
 * them: when it is written anew, Git tracks them again, and the next sync would publish them.
 */
interface PrivateFiles {
  /** Tracked, but assumed to be unchanged. */
  readonly assumedUnchanged: readonly string[];
  /** Tracked, but not looked for in the worktree. */
  readonly skipped: readonly string[];
  /** Taken out of the index, not from the disk. */
  readonly takenOut: readonly string[];
}

/** Runs Git on one index file, which is not the user's own while a new one is being made. */
export interface PrivateIndex {
  readonly repoRoot: string;
  readonly indexPath: string;
  readonly run: GitCommandRunner;
}

export async function runOnIndex(
  { repoRoot, indexPath, run }: PrivateIndex,
  args: readonly string[],
  paths?: readonly string[],
): Promise<string> {
  const environment = { GIT_INDEX_FILE: indexPath };
  const input = paths && { input: paths.map((file) => `${file}\0`).join('') };
  return (await run(repoRoot, args, { environment, ...input })).stdout;
}

/**
 * Keeps the time of the index, too. A file may have been saved once more in that second: Git reads it to be
 * sure, and takes all others for unchanged that have the same size as before.
 */
export async function copyIndex(from: string, to: string): Promise<void> {
  const { atimeMs, mtimeMs } = await stat(from);
  await copyFile(from, to, constants.COPYFILE_FICLONE);
  await utimes(to, atimeMs / 1000, mtimeMs / 1000);
}

async function filesTakenOut(repoRoot: string, gitRunner: GitRunner): Promise<string[]> {
  const options = ['--cached', '--name-only', '--no-renames', '--diff-filter=D', '-z'];
  const { stdout } = await gitRunner(repoRoot, ['diff-index', ...options, 'HEAD', '--']);
  return stdout
    .split('\0')
    .filter((file) => entryStatus(path.join(repoRoot, file))?.isDirectory() === false);
}

export async function takeOutOfIndex(index: PrivateIndex, files: readonly string[]): Promise<void> {
  if (files.length === 0) return;
  await runOnIndex(index, ['update-index', '--force-remove', '-z', '--stdin'], files);
}

export async function readPrivateFiles(
  repoRoot: string,
  gitRunner: GitRunner,
): Promise<PrivateFiles> {
  const [listing, takenOut] = await Promise.all([
    gitRunner(repoRoot, ['ls-files', '-v', '-z']),
    filesTakenOut(repoRoot, gitRunner),
  ]);
  const entries = listing.stdout.split('\0');
  const marked = (tag: RegExp) =>
    entries.filter((entry) => tag.test(entry)).map((entry) => entry.slice(2));
  return { assumedUnchanged: marked(/^[a-z] /), skipped: marked(/^s /i), takenOut };
}

export async function mark(
  index: PrivateIndex,
  option: '--assume-unchanged' | '--skip-worktree',
  files: readonly string[],
): Promise<void> {
  if (files.length === 0) return;
  const present = new Set((await runOnIndex(index, ['ls-files', '-z'])).split('\0'));
  const marked = files.filter((file) => present.has(file));
  await runOnIndex(index, ['update-index', option, '-z', '--stdin'], marked);
}

/** Lets Git see the true state of files that it was told to leave alone. */
export async function unmark(index: PrivateIndex, files: readonly string[]): Promise<void> {
  if (files.length === 0) return;
  for (const option of ['--no-assume-unchanged', '--no-skip-worktree']) {
    await runOnIndex(index, ['update-index', option, '-z', '--stdin'], files);
  }
}

/**
 * Makes an index hold a commit's tree, and leaves to the user what is private. What Git knows of
 * files that stay the same is kept, so that it need not read them again.
 */
export async function resetIndex(
  index: PrivateIndex,
  commit: string,
  { assumedUnchanged, skipped, takenOut }: PrivateFiles,
): Promise<void> {
  await runOnIndex(index, ['read-tree', '--reset', '-i', commit]);
  await takeOutOfIndex(index, takenOut);
  await mark(index, '--assume-unchanged', assumedUnchanged);
  await mark(index, '--skip-worktree', skipped);
}
