import { readCurrentHead } from './git-branch.js';
import { type GitRunner, runGitCommand } from './git-command.js';
import type { SnapshotCommandRunner } from './git-immutable-snapshot.js';
import { isIndexOfCommit } from './git-index.js';
import { undoInterruptedWrite } from './git-interrupted-write.js';

export type FastForwardResult =
  | { readonly ok: true }
  | {
      readonly ok: false;
      readonly error: unknown;
      /** False when the worktree holds a part of the new commit as if it were local changes. */
      readonly undone: boolean;
    };

interface FastForward {
  readonly repoRoot: string;
  readonly commit: string;
  readonly gitRunner?: GitRunner | undefined;
  readonly commandRunner?: SnapshotCommandRunner | undefined;
}

/** A merge writes files, then index, then branch; any of them can fail. */
async function undoFastForward(
  { repoRoot, commit, gitRunner = runGitCommand, commandRunner }: FastForward,
  before: string,
): Promise<boolean> {
  try {
    if ((await readCurrentHead({ root: repoRoot }, gitRunner)) !== before) return true;
    if (!(await isIndexOfCommit(repoRoot, before, gitRunner))) {
      await gitRunner(repoRoot, ['read-tree', '-m', '-i', commit, before]);
    }
    await undoInterruptedWrite({ repoRoot, before, after: commit, commandRunner });
    return true;
  } catch {
    return false;
  }
}

/** Moves the checked-out branch and its files forward to a commit, or leaves both as they are. */
export async function fastForward(options: FastForward): Promise<FastForwardResult> {
  const { repoRoot, commit, gitRunner = runGitCommand } = options;
  const before = await readCurrentHead({ root: repoRoot }, gitRunner);
  // Git would replace ignored files, and write conflict marks when it brings back a stash.
  const protection = ['--no-overwrite-ignore', '--no-autostash'];
  try {
    await gitRunner(repoRoot, ['merge', '--ff-only', ...protection, commit]);
    return { ok: true };
  } catch (error) {
    return { ok: false, error, undone: await undoFastForward(options, before) };
  }
}
