import { externalCommandOutput, isExternalCommandExit } from '../../external-command.js';
import { readCurrentHead } from '../git-branch.js';
import { queueWrite } from '../../write-queue.js';
import { type GitRunner, runGitCommand } from '../git-command.js';
import { readDifference } from '../git-difference.js';
import type { SnapshotCommandRunner } from '../git-immutable-snapshot.js';
import { isIndexOfCommit, keepPrivate, readPrivateFiles } from '../git-index.js';
import { leftoverFiles, settleInterruptedWrite } from './git-interrupted-write.js';

export type BranchMove =
  | { readonly ok: true }
  | {
      readonly ok: false;
      readonly error: unknown;
      /** False when the worktree holds a part of the new commit as if it were local changes. */
      readonly undone: boolean;
    };

interface MoveOptions {
  readonly repoRoot: string;
  readonly commit: string;
  readonly gitRunner?: GitRunner | undefined;
  readonly commandRunner?: SnapshotCommandRunner | undefined;
}

/** Git writes files, then index, then branch; any of them can fail. */
async function undoMove(
  { repoRoot, commit, gitRunner = runGitCommand, commandRunner }: MoveOptions,
  before: string,
): Promise<boolean> {
  try {
    if ((await readCurrentHead({ root: repoRoot }, gitRunner)) !== before) return true;
    if (!(await isIndexOfCommit(repoRoot, before, gitRunner))) {
      await gitRunner(repoRoot, ['read-tree', '-m', '-i', commit, before]);
    }
    await settleInterruptedWrite({ repoRoot, wanted: before, other: commit, commandRunner });
    return true;
  } catch {
    return false;
  }
}

/** Whether Git saw files of the user in its way, and so wrote nothing at all. */
function isRefused(error: unknown): boolean {
  return /would (?:be overwritten|be removed|lose untracked)/.test(externalCommandOutput(error));
}

/** Git reports success even when a full disk or a locked folder kept it from changing some files. */
async function isComplete(
  { repoRoot, commit, gitRunner = runGitCommand }: MoveOptions,
  before: string,
): Promise<boolean> {
  const difference = await readDifference(repoRoot, before, commit, gitRunner);
  if (leftoverFiles(repoRoot, difference).size > 0) return false;
  try {
    await gitRunner(repoRoot, ['diff-files', '--quiet', '--ignore-submodules']);
    return true;
  } catch (error) {
    if (isExternalCommandExit(error, 1)) return false;
    throw error;
  }
}

async function completeMove(options: MoveOptions, before: string): Promise<void> {
  if (await isComplete(options, before)) return;
  const { repoRoot, commit, gitRunner = runGitCommand, commandRunner } = options;
  try {
    await settleInterruptedWrite({ repoRoot, wanted: commit, other: before, commandRunner });
  } catch (failure) {
    await gitRunner(repoRoot, ['update-ref', 'HEAD', before, commit]);
    throw failure;
  }
}

/** Has Git move the checked-out branch and its files to a commit, or leaves both as they are. */
export async function moveBranch(
  options: MoveOptions,
  command: readonly string[],
): Promise<BranchMove> {
  const { repoRoot, commit, gitRunner = runGitCommand } = options;
  const head = () => readCurrentHead({ root: repoRoot }, gitRunner);
  return queueWrite(repoRoot, async () => {
    const before = await head();
    const privateFiles = await readPrivateFiles(repoRoot, gitRunner);
    try {
      await gitRunner(repoRoot, command).catch(async (error: unknown) => {
        // A hook that fails afterwards looks like a failure of Git.
        if ((await head()) !== commit) throw error;
      });
      await completeMove(options, before);
      return { ok: true };
    } catch (error) {
      return { ok: false, error, undone: isRefused(error) || (await undoMove(options, before)) };
    } finally {
      await keepPrivate(repoRoot, privateFiles, gitRunner);
    }
  });
}

export function fastForward(options: MoveOptions): Promise<BranchMove> {
  // Git would replace ignored files and write conflict marks when it brings back a stash, and a
  // branch can have settings of its own for merges.
  const protection = ['--no-overwrite-ignore', '--no-autostash', '--no-squash'];
  return moveBranch(options, ['merge', '--ff-only', ...protection, options.commit]);
}
