import { remoteBranchRef } from '../git-branch.js';
import { UTF8_MESSAGES } from './git-commit-message.js';
import { ChangedMeanwhileError } from '../move/changed-meanwhile.js';
import { moveWorktree } from '../move/worktree-move.js';
import { mergeTreeArguments } from '../git-merge-tree.js';
import { failedAt } from '../git-step.js';
import { gitSyncTranslator } from './git-sync-messages.js';
import { assertHeadUnmoved, headChanged, type SyncRun } from './git-sync-run.js';
import { replayedLogEntry } from './waiting-commits.js';
import { withTextFile } from '../git-text-file.js';

type Git = (...args: readonly string[]) => Promise<string>;

function replayFailure(run: SyncRun, error: unknown, isRestored: boolean): unknown {
  const key = isRestored ? 'error.rebaseAbortSucceeded' : 'error.rebaseAbortFailed';
  return failedAt('rebase remote', error, { corvaneRecovery: gitSyncTranslator(run)(key) });
}

/** Two commits with the changes since a third one, which Git then takes for what both began with. */
async function withCommonBase(git: Git, base: string, commits: readonly string[]) {
  const record = (commit: string, ...parent: string[]) =>
    git('commit-tree', `${commit}^{tree}`, ...parent, '-m', 'Corvane replay');
  const root = await record(base);
  return Promise.all(commits.map((commit) => record(commit, '-p', root)));
}

/** The commit with its changes on top of another one; only objects are written. */
async function rebasedCommit(
  git: Git,
  commit: string,
  onto: string,
  { isFirst }: { readonly isFirst: boolean },
): Promise<string> {
  // Only the first one follows a commit that the remote has, too.
  const [ours = '', theirs = ''] = isFirst
    ? [onto, commit]
    : await withCommonBase(git, `${commit}^`, [onto, commit]);
  const merged = await git(...mergeTreeArguments(ours, theirs));
  const [tree = ''] = merged.split('\n');
  if (tree === (await git('rev-parse', `${onto}^{tree}`))) return onto;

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
    const options = ['-p', onto, '-F', file, ...(sign === 'true' ? ['-S'] : [])];
    return git(...UTF8_MESSAGES, 'commit-tree', tree, ...options);
  });
}

async function moveOnto(run: SyncRun, from: string, replayed: readonly string[]): Promise<void> {
  const { repo, gitRunner, commandRunner } = run;
  const to = replayed.at(-1) ?? from;
  const move = await moveWorktree({
    repoRoot: repo.root,
    branch: repo.branch,
    from,
    to,
    reason: replayedLogEntry(replayed),
    hook: ['post-checkout', '--', from, to, '1'],
    gitRunner,
    commandRunner,
  });
  if (move.ok) {
    run.movedFiles = move.movedFiles;
    return;
  }
  const { error, undone } = move;
  if (error instanceof ChangedMeanwhileError && error.what === 'branch') throw headChanged(run);
  throw replayFailure(run, error, undone);
}

/**
 * Moves the branch, with the commits that only syncs made, onto the remote branch; answers the new
 * head. Unlike Git's rebase, whose abort resets what was saved meanwhile, this moves either everything
 * or nothing.
 */
export async function replayOnRemote(run: SyncRun, head: string): Promise<string> {
  const { branch, root } = run.repo;
  const git: Git = async (...args) => {
    try {
      return (await run.gitRunner(root, args)).stdout.trim();
    } catch (error) {
      throw replayFailure(run, error, true);
    }
  };
  const remoteRef = remoteBranchRef(branch);
  const waiting = await git('rev-list', '--reverse', `${remoteRef}..${head}`);
  let rebased = await git('rev-parse', remoteRef);
  const replayed: string[] = [];
  for (const commit of waiting.split('\n').filter(Boolean)) {
    rebased = await rebasedCommit(git, commit, rebased, { isFirst: replayed.length === 0 });
    replayed.push(rebased);
  }

  await assertHeadUnmoved(run, head);
  await moveOnto(run, head, replayed);
  return rebased;
}
