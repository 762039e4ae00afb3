import { remoteBranchRef } from '../git-branch.js';
import { UTF8_MESSAGES } from './git-commit-message.js';
import { ChangedMeanwhileError } from '../move/changed-meanwhile.js';
import { moveWorktree } from '../move/worktree-move.js';
import { mergeTreeArguments } from '../git-merge-tree.js';
import { failedAt } from '../git-step.js';
import { gitSyncTranslator } from './git-sync-messages.js';
import { assertHeadUnmoved, headChanged, type SyncRun } from './git-sync-run.js';
import { withTextFile } from '../git-text-file.js';

type Git = (...args: readonly string[]) => Promise<string>;

function replayFailure(run: SyncRun, error: unknown, isRestored: boolean): unknown {
  const key = isRestored ? 'error.rebaseAbortSucceeded' : 'error.rebaseAbortFailed';
  return failedAt('rebase remote', error, { corvaneRecovery: gitSyncTranslator(run)(key) });
}

/** The commit with its changes on top of the remote's; only objects are written. */
async function rebasedCommit(
  git: Git,
  commit: string,
  remote: string,
  remoteTree: string,
): Promise<string> {
  const merged = await git(...mergeTreeArguments(remote, commit));
  const [tree = ''] = merged.split('\n');
  if (tree === remoteTree) return remote;

  const message = await git(
    ...UTF8_MESSAGES,
    'log',
    '-1',
    '--no-show-signature',
    '--format=%B',
    commit,
  );
  const sign = await git('config', '--type=bool', '--default=false', '--get', 'commit.gpgSign');
  return withTextFile(`${message}\n`, (file) => {
    const options = ['-p', remote, '-F', file, ...(sign === 'true' ? ['-S'] : [])];
    return git(...UTF8_MESSAGES, 'commit-tree', tree, ...options);
  });
}

async function moveOnto(run: SyncRun, from: string, to: string): Promise<void> {
  const { repo, gitRunner, commandRunner } = run;
  const move = await moveWorktree({
    repoRoot: repo.root,
    branch: repo.branch,
    from,
    to,
    reason: 'Corvane put the commit on top of the remote branch',
    hook: ['post-checkout', '--', from, to, '1'],
    gitRunner,
    commandRunner,
  });
  if (move.ok) return;
  const { error, undone } = move;
  if (error instanceof ChangedMeanwhileError && error.what === 'branch') throw headChanged(run);
  throw replayFailure(run, error, undone);
}

/**
 * Moves the branch, with its one new commit, onto the remote branch; answers the new head. Unlike
 * Git's rebase, whose abort resets what was saved meanwhile, this moves either everything or nothing.
 */
export async function replayOnRemote(run: SyncRun, commit: string): Promise<string> {
  const { branch, root } = run.repo;
  const git: Git = async (...args) => {
    try {
      return (await run.gitRunner(root, args)).stdout.trim();
    } catch (error) {
      throw replayFailure(run, error, true);
    }
  };
  const remoteRef = remoteBranchRef(branch);
  const revisions = await git('rev-parse', remoteRef, `${remoteRef}^{tree}`);
  const [remote = '', remoteTree = ''] = revisions.split('\n');
  const rebased = await rebasedCommit(git, commit, remote, remoteTree);

  await assertHeadUnmoved(run, commit);
  await moveOnto(run, commit, rebased);
  return rebased;
}
