import { readCheckout, remoteBranchRef } from '../git-branch.js';
import { isMergeConflict, mergeTrees } from '../git-merge-tree.js';
import { failedAt } from '../git-step.js';
import { withTextFile } from '../git-text-file.js';
import { ChangedMeanwhileError } from '../move/changed-meanwhile.js';
import { moveWorktree } from '../move/worktree-move.js';
import { UTF8_MESSAGES } from './git-commit-message.js';
import { gitSyncTranslator } from './git-sync-messages.js';
import { assertHeadUnmoved, headChanged, savedMeanwhile, type SyncRun } from './git-sync-run.js';
import { replayedLogEntry } from './waiting-commits.js';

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

/** The changes of some commits as one on top of another; only objects are written. */
async function commitOnto(
  run: SyncRun,
  git: Git,
  onto: string,
  [ours = '', theirs = '']: readonly string[],
  commits: string,
): Promise<string> {
  const repository = { repoRoot: run.repo.root, run: run.commandRunner };
  const tree = await mergeTrees(repository, ours, theirs).catch((error: unknown) => {
    throw replayFailure(run, error, true);
  });
  if (tree === (await git('rev-parse', `${onto}^{tree}`))) return onto;

  const format = ['-z', '--reverse', '--no-show-signature', '--format=%B'];
  const messages = await git(...UTF8_MESSAGES, 'log', ...format, commits);
  // Most syncs of one document say the same.
  const message = [...new Set(messages.split('\0').map((text) => text.trim()))].join('\n\n');
  const sign = await git('config', '--type=bool', '--default=false', '--get', 'commit.gpgSign');
  return withTextFile(`${message}\n`, (file) => {
    const options = ['-p', onto, '-F', file, ...(sign === 'true' ? ['-S'] : [])];
    return git(...UTF8_MESSAGES, 'commit-tree', tree, ...options);
  });
}

async function moveOnto(
  run: SyncRun,
  from: string,
  to: string,
  replayed: readonly string[],
): Promise<void> {
  const { repo, gitRunner, commandRunner } = run;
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
  const changed = error instanceof ChangedMeanwhileError ? error.what : null;
  if (changed === 'branch') throw headChanged(run, (await readCheckout(repo, gitRunner)).branch);
  if (changed === 'file' && undone) throw savedMeanwhile(run);
  throw replayFailure(run, error, undone);
}

/** Puts the commits on top of the remote's one by one; answers those that this makes. */
async function replayEach(
  run: SyncRun,
  git: Git,
  remoteCommit: string,
  commits: readonly string[],
): Promise<readonly string[]> {
  const replayed: string[] = [];
  for (const commit of commits) {
    const onto = replayed.at(-1) ?? remoteCommit;
    const sides = [onto, commit];
    // Only the first one follows a commit that the remote has, too.
    const isFirst = replayed.length === 0;
    const merged = isFirst ? sides : await withCommonBase(git, `${commit}^`, sides);
    replayed.push(await commitOnto(run, git, onto, merged, `${commit}^!`));
  }
  return replayed;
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
  const remoteCommit = await git('rev-parse', remoteRef);
  const range = `${remoteCommit}..${head}`;
  const waiting = await git('rev-list', '--reverse', range);
  const commits = waiting.split('\n').filter(Boolean);
  const replayed = await replayEach(run, git, remoteCommit, commits).catch(
    async (error: unknown) => {
      if (!isMergeConflict(error) || commits.length === 1) throw error;
      // What did not fit may have been taken back or written anew since.
      return [await commitOnto(run, git, remoteCommit, [remoteCommit, head], range)];
    },
  );

  await assertHeadUnmoved(run, head);
  const newHead = replayed.at(-1) ?? remoteCommit;
  await moveOnto(run, head, newHead, replayed);
  return newHead;
}
