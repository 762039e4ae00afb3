import type { RepositoryInfo } from '../../../types/repository.js';
import { remoteBranchRef } from '../git-branch.js';
import type { GitRunner } from '../git-command.js';

/**
 * Begins the entries of the branch's log that a sync makes. By them a later sync knows the commits
 * that it may put on top of the remote's: people have others in their branches, or amended one.
 */
export const SYNC_LOG_ACTION = 'corvane sync';

interface Branch {
  readonly repo: Pick<RepositoryInfo, 'root' | 'branch'>;
  readonly gitRunner: GitRunner;
}

/** What the branch's log says when the commits of syncs became one. */
export const REPLAYED_LOG_ENTRY = `${SYNC_LOG_ACTION}: on top of the remote branch`;

/** The same when nothing was left of them, and the branch has a commit that others made. */
export const EMPTIED_LOG_ENTRY = `${SYNC_LOG_ACTION} left nothing to publish`;

interface LogEntry {
  readonly commit: string;
  readonly isOfSync: boolean;
  readonly isMadeBySync: boolean;
}

/** What the branch has been, the newest first. */
async function readBranchLog({ repo, gitRunner }: Branch): Promise<readonly LogEntry[]> {
  const options = ['--walk-reflogs', '--no-show-signature', '--format=%H %gs'];
  const args = ['log', ...options, `refs/heads/${repo.branch}`, '--'];
  const { stdout } = await gitRunner(repo.root, args);
  return stdout.split('\n').map((line) => {
    // What follows the action is the writer's note, which may name any commit.
    const [commit = '', entry = ''] = line.split(/ (.*)/s);
    const isOfSync = entry.startsWith(SYNC_LOG_ACTION);
    return { commit, isOfSync, isMadeBySync: isOfSync && entry !== EMPTIED_LOG_ENTRY };
  });
}

async function syncedCommits(branch: Branch): Promise<ReadonlySet<string>> {
  const entries = (await readBranchLog(branch)).filter(({ isMadeBySync }) => isMadeBySync);
  return new Set(entries.map(({ commit }) => commit));
}

/** How many commits the branch holds that no branch of the remote has. */
export async function countWaitingCommits({ repo, gitRunner }: Branch): Promise<number> {
  // A branch without any commit has no HEAD.
  const options = ['--count', '--ignore-missing'];
  const args = ['rev-list', ...options, 'HEAD', '--not', '--remotes=origin', '--'];
  return Number((await gitRunner(repo.root, args)).stdout);
}

/** The files that these commits changed. */
export async function listWaitingFiles({ repo, gitRunner }: Branch): Promise<readonly string[]> {
  // What was taken off the remote waits for nobody.
  const forkPoint = ['merge-base', '--fork-point', remoteBranchRef(repo.branch), 'HEAD'];
  const published = await gitRunner(repo.root, forkPoint).catch(() => ({ stdout: '' }));
  const options = ['--no-show-signature', '--format=', '--name-only', '-z'];
  const bases = ['--not', '--remotes=origin', ...published.stdout.split('\n').filter(Boolean)];
  const args = ['log', ...options, 'HEAD', ...bases, '--'];
  return (await gitRunner(repo.root, args)).stdout.split('\0').filter(Boolean);
}

/**
 * The newest commit that goes out as it is: the remote has it, another branch or a tag, or somebody made
 * it by hand. What follows it only syncs made. Empty when that is all there is.
 */
export async function lastKeptCommit(branch: Branch, head: string): Promise<string> {
  const { repo, gitRunner } = branch;
  const others = [`--exclude=${repo.branch}`, '--branches', '--remotes', '--tags'];
  const args = ['rev-list', '--first-parent', '--parents', head, '--not', ...others, '--'];
  const [{ stdout }, synced] = await Promise.all([
    gitRunner(repo.root, args),
    syncedCommits(branch),
  ]);
  let next = head;
  for (const line of stdout.split('\n').filter(Boolean)) {
    const [commit = '', parent = '', ...merged] = line.split(' ');
    if (merged.length > 0 || !synced.has(commit)) return commit;
    next = parent;
  }
  return next;
}

/**
 * A commit that the remote took although its push had failed, while syncs here already put another one
 * in its place.
 */
export async function findLateArrival(
  branch: Branch,
  head: string,
  remoteCommit: string,
): Promise<string> {
  const { repo, gitRunner } = branch;
  const args = ['rev-list', remoteCommit, '--not', head, '--'];
  const [{ stdout }, log] = await Promise.all([gitRunner(repo.root, args), readBranchLog(branch)]);
  const arrived = new Set(stdout.split('\n'));
  // What somebody went back to by hand was not written on top of it.
  const end = log.findIndex(({ isOfSync }) => !isOfSync);
  return log.slice(0, end).find(({ commit }) => arrived.has(commit))?.commit ?? '';
}

/** Whether everything that the remote lacks was made by earlier syncs. */
export async function isOnlySyncAhead(run: Branch, remoteCommit: string): Promise<boolean> {
  const range = ['HEAD', '--not', remoteCommit, '--'];
  const { stdout } = await run.gitRunner(run.repo.root, ['rev-list', ...range]);
  const synced = await syncedCommits(run);
  return stdout
    .split('\n')
    .filter(Boolean)
    .every((commit) => synced.has(commit));
}
