import path from 'node:path';
import type { MovedFile } from '../../../types/git.js';
import { worktreeGitFolder } from '../../repository/head-files.js';
import { queueWrite } from '../../write-queue.js';
import { branchCommit, readCheckout } from '../git-branch.js';
import { type GitCommandRunner, type GitRunner, runGitCommand } from '../git-command.js';
import { failedAt } from '../git-step.js';
import { hideFiles } from '../hidden-files.js';
import { assertNothingIgnored } from './begin-branch.js';
import { ChangedMeanwhileError } from './changed-meanwhile.js';
import {
  assertUndisturbed,
  type FileMoves,
  moveFiles,
  planFileMoves,
  takeBack,
} from './file-moves.js';
import { keepIgnored, listIgnoredFiles } from './ignored-files.js';
import {
  type IncomingFiles,
  NoPlaceError,
  unreadableFiles,
  writeIncomingFiles,
} from './incoming-files.js';
import { type IndexLock, lockIndex } from './index-lock.js';
import { keepLateWords } from './late-words.js';
import { assertFilesUnchanged, prepareIndexes } from './move-indexes.js';
import {
  abandonMoveFolder,
  createMoveFolder,
  type MoveFolder,
  removeMoveFolder,
  writeJournal,
} from './move-journal.js';
import { findMovedFiles } from './moved-files.js';
import { dropRecovery, keepRecovery } from './recovery-ref.js';

/** The checked-out branch goes from one commit to another, and its files with it. */
export interface WorktreeMove {
  readonly repoRoot: string;
  readonly branch: string;
  readonly from: string;
  readonly to: string;
  /** Where they differ from those commits: a commit with the files as they are, and a tree of the new ones. */
  readonly files?: { readonly from: string; readonly to: string };
  /** Stands in the branch's log. */
  readonly reason: string;
  /** What Git would run after a move of this kind, with its arguments. */
  readonly hook?: readonly string[];
  /** Keeps the user's changes, as `files.from` has them, while the files are in between. */
  readonly recoveryRef?: string;
  readonly gitRunner?: GitRunner | undefined;
  readonly commandRunner?: GitCommandRunner | undefined;
}

export type MoveResult =
  | { readonly ok: true; readonly movedFiles: readonly MovedFile[] }
  | {
      readonly ok: false;
      readonly error: unknown;
      /** False when not all could be put back; the old files are then kept in Git's folder. */
      readonly undone: boolean;
    };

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
    await takeBack(moves);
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
  const { repoRoot, branch, from, to, files = move, gitRunner = runGitCommand } = move;
  const indexes = await prepareIndexes(move, folder.path, gitFolder, incoming);
  await lock.fill(indexes.next.indexPath);
  // What is saved after this look is noticed when its file's turn comes. Git reads all files for it, and
  // nobody's save waits so long.
  const moves = planFileMoves(repoRoot, folder.files, incoming.entries);
  await assertFilesUnchanged(indexes, incoming);

  const changesRules = incoming.entries.some(
    (entry) => path.posix.basename(entry.path) === '.gitignore',
  );
  const ignored = changesRules ? await listIgnoredFiles(indexes.next) : [];

  await queueWrite(repoRoot, async () => {
    const checkout = await readCheckout({ root: repoRoot }, gitRunner);
    if (checkout.commit !== from || checkout.branch !== branch) {
      throw new ChangedMeanwhileError('branch', branch);
    }
    const { recoveryRef = '' } = move;
    await writeJournal(folder, { branch, from, to, recoveryRef, entries: moves.entries });
    if (recoveryRef !== '') await keepRecovery(repoRoot, recoveryRef, files.from, gitRunner);
    try {
      await moveFiles(moves);
      await keepIgnored(indexes.next, ignored);
      // Nobody here can remove these; as new files they would come back to those who renamed them.
      await hideFiles(repoRoot, unreadableFiles(incoming, 'before'));
      assertUndisturbed(moves);
      await advanceBranch(move);
      await lock.install();
    } catch (error) {
      await undoMove(move, moves, error);
    } finally {
      await keepLateWords(moves, files.from);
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
  let result: MoveResult;
  try {
    const gitFolder = worktreeGitFolder(repoRoot);
    const folder = await createMoveFolder(repoRoot, gitFolder);
    result = await moveWithin(move, folder, gitFolder);
  } catch (error) {
    return { ok: false, error, undone: true };
  }
  if (!result.ok) return result;
  // What follows spares Git a look at each new file, and tells those who wait for a merge. Both may
  // fail, and nobody's save waits for them.
  await gitRunner(repoRoot, ['update-index', '-q', '--refresh']).catch(() => undefined);
  if (hook) {
    const args = ['hook', 'run', '--ignore-missing', ...hook];
    await gitRunner(repoRoot, args).catch(() => undefined);
  }
  return result;
}

async function discardMove(
  { repoRoot, recoveryRef, from }: WorktreeMove,
  folder: MoveFolder,
): Promise<void> {
  if (recoveryRef !== undefined) await dropRecovery(repoRoot, recoveryRef, from);
  await removeMoveFolder(repoRoot, folder.path);
}

/** Where letter case or accents tell no names apart, a document that Git knows may stand in a new file's place. */
async function reasonOf(error: unknown, repoRoot: string, run: GitCommandRunner): Promise<unknown> {
  if (!(error instanceof NoPlaceError) || error.conflict.kind !== 'ignoredName') return error;
  const { files } = error.conflict;
  return assertNothingIgnored(repoRoot, [files], run).then(
    () => new NoPlaceError('sameName', files),
    () => error,
  );
}

async function moveWithin(
  move: WorktreeMove,
  folder: MoveFolder,
  gitFolder: string,
): Promise<MoveResult> {
  const { repoRoot, files = move, commandRunner: run = runGitCommand } = move;
  const { gitRunner = runGitCommand } = move;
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
    const movedFiles = await findMovedFiles(move, incoming.entries, gitRunner);
    const lock = await lockIndex(gitFolder, folder.path);
    try {
      await moveUnderLock(move, folder, gitFolder, incoming, lock);
    } catch (error) {
      await lock.release();
      throw error;
    }
    return { ok: true, movedFiles };
  } catch (error) {
    if (!(error instanceof NotTakenBackError)) {
      return { ok: false, error: await reasonOf(error, repoRoot, run), undone };
    }
    undone = false;
    return { ok: false, error: error.reason, undone };
  } finally {
    if (undone) await discardMove(move, folder).catch(() => undefined);
    else abandonMoveFolder(folder);
  }
}
