import { isAncestor, readCheckout } from '../git-branch.js';
import { type GitCommandRunner, type GitRunner, runGitCommand } from '../git-command.js';
import { beginBranch } from './begin-branch.js';
import { settleInterruptedMoves } from './interrupted-moves.js';
import { type MoveResult, moveWorktree } from './worktree-move.js';

/** Moves the checked-out branch and its files to a commit that follows, or leaves both as they are. */
export async function fastForward({
  repoRoot,
  commit,
  gitRunner = runGitCommand,
  commandRunner = runGitCommand,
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
    if (from === '') {
      await beginBranch(repoRoot, to, commandRunner);
      return { ok: true, movedFiles: [] };
    }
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
