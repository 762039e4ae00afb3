import { externalCommandOutput, isExternalCommandExit } from '../external-command.js';
import { readCurrentHead } from './git-branch.js';
import { type GitRunner, runGitCommand } from './git-command.js';
import type { SnapshotCommandRunner } from './git-immutable-snapshot.js';
import { isIndexOfCommit, keepFilesHidden } from './git-index.js';
import { settleInterruptedWrite } from './git-interrupted-write.js';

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

/** "checkout" reports success even when the disk was too full for some of the files. */
async function completeMove(
  { repoRoot, commit, gitRunner = runGitCommand, commandRunner }: MoveOptions,
  before: string,
): Promise<void> {
  try {
    await gitRunner(repoRoot, ['diff-files', '--quiet']);
  } catch (error) {
    if (!isExternalCommandExit(error, 1)) throw error;
    try {
      await settleInterruptedWrite({ repoRoot, wanted: commit, other: before, commandRunner });
    } catch (failure) {
      await gitRunner(repoRoot, ['update-ref', 'HEAD', before, commit]);
      throw failure;
    }
  }
}

/** Has Git move the checked-out branch and its files to a commit, or leaves both as they are. */
export async function moveBranch(
  options: MoveOptions,
  command: readonly string[],
): Promise<BranchMove> {
  const { repoRoot, gitRunner = runGitCommand } = options;
  const before = await readCurrentHead({ root: repoRoot }, gitRunner);
  return keepFilesHidden(repoRoot, gitRunner, async () => {
    try {
      await gitRunner(repoRoot, command);
      await completeMove(options, before);
      return { ok: true };
    } catch (error) {
      return { ok: false, error, undone: isRefused(error) || (await undoMove(options, before)) };
    }
  });
}

export function fastForward(options: MoveOptions): Promise<BranchMove> {
  // Git would replace ignored files, and write conflict marks when it brings back a stash.
  const protection = ['--no-overwrite-ignore', '--no-autostash'];
  return moveBranch(options, ['merge', '--ff-only', ...protection, options.commit]);
}
