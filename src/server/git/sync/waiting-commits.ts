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

/** What the branch's log says when the commits of syncs were put on top of the remote's. */
export const REPLAYED_LOG_ENTRY = `${SYNC_LOG_ACTION}: on top of the remote branch`;

async function syncedCommits({ repo, gitRunner }: Branch): Promise<ReadonlySet<string>> {
  const options = ['--walk-reflogs', '--no-show-signature', '--format=%H %gs'];
  const args = ['log', ...options, `refs/heads/${repo.branch}`, '--'];
  // A branch may have no log.
  const { stdout } = await gitRunner(repo.root, args).catch(() => ({ stdout: '' }));
  const entries = stdout.split('\n').map((line) => line.split(/ (.*)/s));
  // What follows is the writer's note, which may name any commit.
  const synced = entries.filter(([, entry = '']) => entry.startsWith(SYNC_LOG_ACTION));
  return new Set(synced.map(([commit = '']) => commit));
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

/** Whether another branch, here or on any remote, or a tag has some of what the remote branch lacks. */
export async function isSharedAhead({ repo, gitRunner }: Branch, ahead: number): Promise<boolean> {
  const others = [`--exclude=${repo.branch}`, '--branches', '--remotes', '--tags'];
  const args = ['rev-list', '--count', 'HEAD', '--not', ...others, '--'];
  return Number((await gitRunner(repo.root, args)).stdout) !== ahead;
}

/** Whether everything that the remote lacks was made by earlier syncs. */
export async function isOnlySyncAhead(run: Branch): Promise<boolean> {
  const range = ['HEAD', '--not', remoteBranchRef(run.repo.branch), '--'];
  const { stdout } = await run.gitRunner(run.repo.root, ['rev-list', ...range]);
  const commits = stdout.split('\n').filter(Boolean);
  if (commits.length === 0) return false;
  const synced = await syncedCommits(run);
  return commits.every((commit) => synced.has(commit));
}
