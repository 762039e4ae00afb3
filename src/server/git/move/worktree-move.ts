import { constants } from 'node:fs';
import { copyFile } from 'node:fs/promises';
import path from 'node:path';
import { entryStatus } from '../../repository/entry-types.js';
import { worktreeGitFolder } from '../../repository/head-files.js';
import { isMissingEntry } from '../../repository/paths.js';
import { queueWrite } from '../../write-queue.js';
import { branchCommit, readCheckout } from '../git-branch.js';
import { type GitRunner, runGitCommand } from '../git-command.js';
import {
  type PrivateFiles,
  type PrivateIndex,
  readPrivateFiles,
  resetIndex,
  runOnIndex,
  unmark,
} from '../git-index.js';
import { failedAt, runnerAt } from '../git-step.js';
import { ChangedMeanwhileError } from './changed-meanwhile.js';
import {
  assertUndisturbed,
  type FileMoves,
  markFiles,
  moveFiles,
  planFileMoves,
  takeBack,
} from './file-moves.js';
import { keepIgnored, listIgnoredFiles } from './ignored-files.js';
import { type IncomingFiles, writeIncomingFiles } from './incoming-files.js';
import { type IndexLock, lockIndex } from './index-lock.js';
import {
  abandonMoveFolder,
  createMoveFolder,
  type MoveFolder,
  removeMoveFolder,
  writeJournal,
} from './move-journal.js';

/** The checked-out branch goes from one commit to another, and its files with it. */
export interface WorktreeMove {
  readonly repoRoot: string;
  readonly branch: string;
  readonly from: string;
  readonly to: string;
  /** With local changes: the commits that hold the files as they are and as they shall be. */
  readonly files?: { readonly from: string; readonly to: string };
  /** Stands in the branch's log. */
  readonly reason: string;
  /** What Git would run after a move of this kind, with its arguments. */
  readonly hook?: readonly string[];
  /** Keeps the user's changes, as `files.from` has them, while the files are in between. */
  readonly recoveryRef?: string;
  readonly gitRunner?: GitRunner | undefined;
  /** Runs Git with an index of its own. */
  readonly commandRunner?: typeof runGitCommand | undefined;
}

export type MoveResult =
  | { readonly ok: true }
  | {
      readonly ok: false;
      readonly error: unknown;
      /** False when not all could be put back; the old files are then kept in Git's folder. */
      readonly undone: boolean;
    };

/** The user's index as a file of its own, in which Git sees also what it was told to overlook. */
async function copyIndex(
  index: PrivateIndex,
  gitFolder: string,
  incoming: IncomingFiles,
  { assumedUnchanged, skipped }: PrivateFiles,
): Promise<void> {
  const copy = copyFile(path.join(gitFolder, 'index'), index.indexPath, constants.COPYFILE_FICLONE);
  await copy.catch((error: unknown) => {
    if (!isMissingEntry(error)) throw error;
  });
  const overlooked = new Set([...assumedUnchanged, ...skipped]);
  const present = incoming.entries
    .map((entry) => entry.path)
    .filter((file) => overlooked.has(file) && entryStatus(path.join(index.repoRoot, file)));
  await unmark(index, present);
}

/** Rejects when a file that would be replaced is not what the move starts from. */
async function assertFilesUnchanged(
  index: PrivateIndex,
  { entries }: FileMoves,
  { assumedUnchanged, skipped }: PrivateFiles,
): Promise<void> {
  const args = ['ls-files', '--modified', '-z'];
  const changed = new Set((await runOnIndex(index, args)).split('\0'));
  const found = entries.find((entry) => entry.before === 'file' && changed.has(entry.path));
  if (!found) return;
  if (![...assumedUnchanged, ...skipped].includes(found.path)) {
    throw new ChangedMeanwhileError('file', found.path);
  }
  throw new Error(`Your changes to ${found.path}, which Git overlooks, would be overwritten.`);
}

async function keepRecovery(
  repoRoot: string,
  ref: string,
  commit: string,
  gitRunner: GitRunner,
): Promise<void> {
  const message = ['-m', 'Corvane remote merge recovery'];
  const args = ['update-ref', ...message, ref, commit, ''];
  await runnerAt('create recovery ref', gitRunner)(repoRoot, args);
}

async function advanceBranch(move: WorktreeMove): Promise<void> {
  const { repoRoot, branch, from, to, reason, gitRunner = runGitCommand } = move;
  try {
    await gitRunner(repoRoot, ['update-ref', '-m', reason, `refs/heads/${branch}`, to, from]);
  } catch (error) {
    // Git may have been stopped after it had done its work.
    if ((await branchCommit({ root: repoRoot }, branch)) !== to) {
      throw failedAt('advance branch', error);
    }
  }
}

/** The old files could not all be put back. */
class NotTakenBackError extends Error {
  constructor(readonly reason: unknown) {
    super('Some files could not be put back.');
  }
}

async function undoMove(move: WorktreeMove, moves: FileMoves, cause: unknown): Promise<never> {
  const { repoRoot, branch, from, to } = move;
  try {
    if ((await branchCommit({ root: repoRoot }, branch)) === to) {
      const reason = 'Corvane rolled back remote merge';
      const args = ['update-ref', '-m', reason, `refs/heads/${branch}`, from, to];
      await runGitCommand(repoRoot, args);
    }
    takeBack(moves);
  } catch {
    throw new NotTakenBackError(cause);
  }
  throw cause;
}

async function moveUnderLock(
  move: WorktreeMove,
  folder: MoveFolder,
  gitFolder: string,
  incoming: IncomingFiles,
  lock: IndexLock,
): Promise<void> {
  const { repoRoot, branch, from, to, files = move } = move;
  const { gitRunner = runGitCommand, commandRunner: run = runGitCommand } = move;
  const present = { repoRoot, run, indexPath: path.join(folder.path, 'present.index') };
  const next = { repoRoot, run, indexPath: path.join(folder.path, 'next.index') };
  const privateFiles = await readPrivateFiles(repoRoot, gitRunner);
  const changesRules = incoming.entries.some(
    (entry) => path.posix.basename(entry.path) === '.gitignore',
  );
  const ignored = changesRules
    ? await listIgnoredFiles({ ...present, indexPath: path.join(gitFolder, 'index') })
    : [];
  try {
    await copyIndex(present, gitFolder, incoming, privateFiles);
    await runOnIndex(present, ['read-tree', '--reset', '-i', files.from]);
    await copyFile(present.indexPath, next.indexPath, constants.COPYFILE_FICLONE);
    const skipped = [...privateFiles.skipped, ...incoming.notCheckedOut];
    await resetIndex(next, to, { ...privateFiles, skipped });
    await lock.fill(next.indexPath);
  } catch (error) {
    throw failedAt('reset index', error);
  }

  await queueWrite(repoRoot, async () => {
    const checkout = await readCheckout({ root: repoRoot }, gitRunner);
    if (checkout.commit !== from || checkout.branch !== branch) {
      throw new ChangedMeanwhileError('branch', branch);
    }
    const moves = planFileMoves(repoRoot, folder.files, incoming.entries);
    const seen = markFiles(moves);
    await assertFilesUnchanged(present, moves, privateFiles);
    const { recoveryRef = '' } = move;
    await writeJournal(folder, { branch, from, to, recoveryRef, entries: moves.entries });
    if (recoveryRef !== '') await keepRecovery(repoRoot, recoveryRef, files.from, gitRunner);
    try {
      await moveFiles(moves, seen);
      await keepIgnored(next, ignored);
      assertUndisturbed(moves, seen);
      await advanceBranch(move);
      await lock.install();
    } catch (error) {
      await undoMove(move, moves, error);
    }
  });
}

/**
 * Moves the checked-out branch with its files and index, or leaves all three as they are. Git writes
 * the new files into a folder beside, where filters may fail and take their time; then each one is
 * renamed into place, right after a look at the file that it replaces.
 */
export async function moveWorktree(move: WorktreeMove): Promise<MoveResult> {
  const { repoRoot, hook, gitRunner = runGitCommand } = move;
  try {
    const gitFolder = await worktreeGitFolder(repoRoot);
    const folder = await createMoveFolder(repoRoot, gitFolder);
    const result = await moveWithin(move, folder, gitFolder);
    if (!result.ok) return result;
  } catch (error) {
    return { ok: false, error, undone: true };
  }
  // What follows spares Git a look at each new file, and tells those who wait for a merge. Both may
  // fail, and nobody's save waits for them.
  await gitRunner(repoRoot, ['update-index', '-q', '--refresh']).catch(() => undefined);
  if (hook) {
    const args = ['hook', 'run', '--ignore-missing', ...hook];
    await gitRunner(repoRoot, args).catch(() => undefined);
  }
  return { ok: true };
}

async function discardMove(
  { repoRoot, recoveryRef }: WorktreeMove,
  folder: MoveFolder,
): Promise<void> {
  if (recoveryRef !== undefined) {
    // One that stays does no harm: what it keeps is in the files.
    await runGitCommand(repoRoot, ['update-ref', '-d', recoveryRef]).catch(() => undefined);
  }
  await removeMoveFolder(repoRoot, folder.path);
}

async function moveWithin(
  move: WorktreeMove,
  folder: MoveFolder,
  gitFolder: string,
): Promise<MoveResult> {
  const { repoRoot, files = move, commandRunner: run = runGitCommand } = move;
  let undone = true;
  try {
    const incoming = await writeIncomingFiles({
      repoRoot,
      gitFolder,
      from: files.from,
      to: files.to,
      target: path.join(folder.files, 'incoming'),
      indexPath: path.join(folder.path, 'incoming.index'),
      run,
    });
    const lock = await lockIndex(gitFolder, folder.path);
    try {
      await moveUnderLock(move, folder, gitFolder, incoming, lock);
    } catch (error) {
      await lock.release();
      throw error;
    }
    return { ok: true };
  } catch (error) {
    if (!(error instanceof NotTakenBackError)) return { ok: false, error, undone };
    undone = false;
    return { ok: false, error: error.reason, undone };
  } finally {
    if (undone) await discardMove(move, folder).catch(() => undefined);
    else abandonMoveFolder(folder);
  }
}
