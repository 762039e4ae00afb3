import path from 'node:path';
import { entryStatus } from '../../repository/entry-types.js';
import { type GitRunner, runGitCommand } from '../git-command.js';
import {
  copyIndex,
  type PrivateIndex,
  readPrivateFiles,
  resetIndex,
  runOnIndex,
  unmark,
} from '../git-index.js';
import { failedAt } from '../git-step.js';
import { ChangedMeanwhileError } from './changed-meanwhile.js';
import type { IncomingFiles } from './incoming-files.js';
import type { WorktreeMove } from './worktree-move.js';

/** Made from the user's own index, so that Git need not read again each file that stays the same. */
interface MoveIndexes {
  /** Holds the files as the move expects to find them, also those that Git was told to overlook. */
  readonly present: PrivateIndex;
  /** Takes the place of the user's index. */
  readonly next: PrivateIndex;
  readonly overlooked: ReadonlySet<string>;
}

/** The index alone knows which files hold the marks of a conflict; without it they would be published. */
async function assertNoConflicts(repoRoot: string, gitRunner: GitRunner): Promise<void> {
  const { stdout } = await gitRunner(repoRoot, ['ls-files', '--unmerged', '-z']);
  const [, file] = /\t([^\0]+)/.exec(stdout) ?? [];
  if (file !== undefined) throw new ChangedMeanwhileError('file', file);
}

/** To be called while the user's index is locked. */
export async function prepareIndexes(
  { repoRoot, to, files, from, ...runners }: WorktreeMove,
  folder: string,
  gitFolder: string,
  { entries, notCheckedOut }: IncomingFiles,
): Promise<MoveIndexes> {
  const { gitRunner = runGitCommand, commandRunner: run = runGitCommand } = runners;
  const present = { repoRoot, run, indexPath: path.join(folder, 'present.index') };
  const next = { repoRoot, run, indexPath: path.join(folder, 'next.index') };
  try {
    const [privateFiles] = await Promise.all([
      readPrivateFiles(repoRoot, gitRunner),
      assertNoConflicts(repoRoot, gitRunner),
    ]);
    const overlooked = new Set([...privateFiles.assumedUnchanged, ...privateFiles.skipped]);
    const replaced = entries
      .map((entry) => entry.path)
      .filter((file) => overlooked.has(file) && entryStatus(path.join(repoRoot, file)));
    // Without an index, all files count as deleted.
    const usersIndex = path.join(gitFolder, 'index');
    if (entryStatus(usersIndex)) await copyIndex(usersIndex, present.indexPath);
    await unmark(present, replaced);
    await runOnIndex(present, ['read-tree', '--reset', '-i', files?.from ?? from]);

    await copyIndex(present.indexPath, next.indexPath);
    const skipped = [...privateFiles.skipped, ...notCheckedOut];
    await resetIndex(next, to, { ...privateFiles, skipped });
    return { present, next, overlooked };
  } catch (error) {
    throw failedAt('reset index', error);
  }
}

/** Rejects when a file that would be replaced is not what the move starts from. */
export async function assertFilesUnchanged(
  { present, overlooked }: MoveIndexes,
  { entries }: IncomingFiles,
): Promise<void> {
  const changed = new Set(
    (await runOnIndex(present, ['ls-files', '--modified', '-z'])).split('\0'),
  );
  const found = entries.find((entry) => entry.before === 'file' && changed.has(entry.path));
  if (!found) return;
  if (!overlooked.has(found.path)) throw new ChangedMeanwhileError('file', found.path);
  throw new Error(`Your changes to ${found.path}, which Git overlooks, would be overwritten.`);
}
