import { queueWrite } from '../../write-queue.js';
import { isAncestor, readCheckout } from '../git-branch.js';
import { type GitCommandRunner, type GitRunner, runGitCommand } from '../git-command.js';
import { settleInterruptedMoves } from './interrupted-moves.js';
import { type MoveResult, moveWorktree } from './worktree-move.js';

/**
 * A branch without commits has nothing to move from. Git itself brings the files, and refuses when
 * one of them would replace one that is here.
 */
async function beginBranch(
  repoRoot: string,
  commit: string,
  gitRunner: GitRunner,
): Promise<MoveResult> {
  const args = ['merge', '--quiet', '--ff-only', commit];
  await queueWrite(repoRoot, () => gitRunner(repoRoot, args));
  return { ok: true, movedFiles: [] };
}

/** Moves the checked-out branch and its files to a commit that follows, or leaves both as they are. */
export async function fastForward({
  repoRoot,
  commit,
  gitRunner = runGitCommand,
  commandRunner,
}: {
  readonly repoRoot: string;
  readonly commit: string;
  readonly gitRunner?: GitRunner | undefined;
  readonly commandRunner?: GitCommandRunner | undefined;
}): Promise<MoveResult> {
  await settleInterruptedMoves(repoRoot);
  try {
    const args = ['rev-parse', '--verify', `${commit}^{commit}`];
    const to = (await gitRunner(repoRoot, args)).stdout.trim();
    const { commit: from, branch } = await readCheckout({ root: repoRoot }, gitRunner);
    if (from === to) return { ok: true, movedFiles: [] };
    if (from === '') return await beginBranch(repoRoot, to, gitRunner);
    if (!(await isAncestor({ root: repoRoot }, from, to, gitRunner))) {
      throw new Error('The branch has commits of its own and cannot be fast-forwarded.');
    }
    return await moveWorktree({
      repoRoot,
      branch,
      from,
      to,
      reason: `merge ${commit}: Fast-forward`,
      hook: ['post-merge', '--', '0'],
      gitRunner,
      commandRunner,
    });
  } catch (error) {
    return { ok: false, error, undone: true };
  }
}
