import { remoteBranchRef } from './git-branch.js';
import { failedAt } from './git-step.js';
import { gitSyncTranslator } from './git-sync-messages.js';
import { assertHeadUnmoved, headChanged, type SyncRun } from './git-sync-run.js';
import { withTextFile } from './git-text-file.js';

type Git = (...args: readonly string[]) => Promise<string>;

const IN_UTF8 = ['-c', 'i18n.logOutputEncoding=UTF-8', '-c', 'i18n.commitEncoding=UTF-8'];

function replayGit(run: SyncRun, recoveryKey: string): Git {
  return async (...args) => {
    try {
      return (await run.gitRunner(run.repo.root, args)).stdout.trim();
    } catch (error) {
      const corvaneRecovery = gitSyncTranslator(run)(recoveryKey);
      throw failedAt('rebase remote', error, { corvaneRecovery });
    }
  };
}

/** The commit with its changes on top of the remote's; only objects are written. */
async function rebasedCommit(
  git: Git,
  commit: string,
  remote: string,
  remoteTree: string,
): Promise<string> {
  const merged = await git('merge-tree', '--write-tree', '--name-only', remote, commit);
  const [tree = ''] = merged.split('\n');
  if (tree === remoteTree) return remote;

  const message = await git(...IN_UTF8, 'log', '-1', '--no-show-signature', '--format=%B', commit);
  const sign = await git('config', '--type=bool', '--default=false', '--get', 'commit.gpgSign');
  return withTextFile(`${message}\n`, (file) => {
    const options = ['-p', remote, '-F', file, ...(sign === 'true' ? ['-S'] : [])];
    return git(...IN_UTF8, 'commit-tree', tree, ...options);
  });
}

/** The commit that the branch's last move took it from; a repository may keep no record of it. */
function previousCommit(git: Git, branch: string): Promise<string> {
  return git('rev-parse', '--verify', '--quiet', `refs/heads/${branch}@{1}`).catch(() => '');
}

/**
 * Moves the branch, with its one new commit, onto the remote branch; answers the new head. Unlike
 * Git's rebase, whose abort resets what was saved meanwhile, this moves either everything or nothing.
 */
export async function replayOnRemote(
  run: SyncRun,
  commit: string,
  parent: string,
): Promise<string> {
  const { branch } = run.repo;
  const remoteRef = remoteBranchRef(branch);
  const git = replayGit(run, 'error.rebaseAbortSucceeded');
  const revisions = await git('rev-parse', remoteRef, `${remoteRef}^{tree}`, `${commit}^@`);
  const [remote = '', remoteTree = '', ...parents] = revisions.split('\n');
  if (parents.join(' ') !== parent) throw headChanged(run);
  const rebased = await rebasedCommit(git, commit, remote, remoteTree);

  await assertHeadUnmoved(run, commit);
  const moveBranch = ['checkout', '--quiet', '--no-overwrite-ignore', '-B', branch];
  await git(...moveBranch, rebased);
  const replaced = await previousCommit(git, branch);
  if (replaced !== '' && replaced !== commit) {
    // Someone committed in that very moment: the branch is theirs.
    await replayGit(run, 'error.rebaseAbortFailed')(...moveBranch, replaced);
    throw headChanged(run);
  }
  return rebased;
}
