import { remoteBranchRef } from '../git-branch.js';
import { UTF8_MESSAGES } from './git-commit-message.js';
import { moveBranch } from '../remote/git-fast-forward.js';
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

async function moveOnto(run: SyncRun, commit: string): Promise<void> {
  const { repo, gitRunner } = run;
  const checkout = ['checkout', '--quiet', '--no-overwrite-ignore', '-B', repo.branch, commit];
  const move = await moveBranch({ repoRoot: repo.root, commit, gitRunner }, checkout);
  if (!move.ok) throw replayFailure(run, move.error, move.undone);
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
  await moveOnto(run, rebased);
  // Only the branch's log, if there is one, tells of a commit made in that very moment.
  const previous = ['rev-parse', '--verify', '--quiet', `refs/heads/${branch}@{1}`] as const;
  const replaced = await git(...previous).catch(() => commit);
  if (replaced !== commit) {
    await moveOnto(run, replaced);
    throw headChanged(run);
  }
  return rebased;
}
