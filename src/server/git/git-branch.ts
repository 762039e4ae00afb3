import type { RepositoryInfo } from '../../types/repository.js';
import {
  ExternalCommandOutputError,
  externalCommandOutput,
  isExternalCommandExit,
} from '../external-command.js';
import { currentWorktreeBranch } from '../repository/git-worktrees.js';
import { gitConfirms, type GitRunner, runGitCommand } from './git-command.js';
import { failedAt, runStep } from './git-step.js';
import { withoutRemains } from './unfinished-packs.js';

type Worktree = Pick<RepositoryInfo, 'root'>;

/** Where this repository remembers a branch of its origin. */
export function remoteBranchRef(branch: string): string {
  return `refs/remotes/origin/${branch}`;
}

/** After a lost connection a remote may take requests and never answer: over HTTP Git waits only so long. */
export function silenceLimit(seconds: number): readonly string[] {
  return ['-c', 'http.lowSpeedLimit=1', '-c', `http.lowSpeedTime=${seconds}`];
}

/** Without this Git is silent while a few large pictures come in, whatever it was asked to tell. */
const TELL_ALL = ['-c', 'fetch.unpackLimit=1'];

/**
 * Git cleans up after some fetches and commits, and would forget its logs of a few months. By them a sync
 * knows which commits somebody took off the remote, and which ones syncs made.
 */
export const KEEP_LOGS = ['-c', 'gc.reflogExpire=never', '-c', 'gc.reflogExpireUnreachable=never'];

/** Where the origin had a branch "docs" once, it may have "docs/plan" now, and Git has room for one. */
async function refsInTheWay(
  { root }: Worktree,
  branch: string,
  gitRunner: GitRunner,
): Promise<readonly string[]> {
  const wanted = `${remoteBranchRef(branch)}/`;
  const list = ['for-each-ref', '--format=%(refname)', remoteBranchRef('')];
  const refs = (await gitRunner(root, list)).stdout.split('\n').filter(Boolean);
  return refs.filter(
    (ref) => `${ref}/` !== wanted && (wanted.startsWith(`${ref}/`) || ref.startsWith(wanted)),
  );
}

export async function fetchBranch(
  { root }: Worktree,
  branch: string,
  gitRunner: GitRunner,
): Promise<void> {
  // Names both sides: a clone of one branch remembers no other by itself.
  const refspec = `+refs/heads/${branch}:${remoteBranchRef(branch)}`;
  // Submodules have remotes of their own, and one out of reach would fail the whole.
  const options = ['--progress', '--no-tags', '--no-recurse-submodules'];
  const settings = [...silenceLimit(60), ...TELL_ALL, ...KEEP_LOGS];
  const args = [...settings, 'fetch', ...options, 'origin', refspec];
  const fetch = () => withoutRemains(root, () => gitRunner(root, args));
  try {
    await fetch();
  } catch (error) {
    // Gits since 2.51 do not name the ref that is in the way.
    if (!/cannot lock ref|local refs could not be updated/i.test(externalCommandOutput(error)))
      throw error;
    for (const gone of await refsInTheWay({ root }, branch, gitRunner)) {
      await gitRunner(root, ['update-ref', '-d', gone]);
    }
    // Or an editor that fetches in the same moment has moved the ref first.
    await fetch();
  }
}

/** Whether a failed fetch says that the origin has no such branch. */
export function reportsMissingRemoteBranch(error: unknown): boolean {
  return /couldn't find remote ref/i.test(externalCommandOutput(error));
}

/** Whether HEAD could not be read since its branch has no commit, as in a clone of an empty origin. */
function reportsNoCommit(error: unknown): boolean {
  return /ambiguous argument 'HEAD'|needed a single revision/i.test(externalCommandOutput(error));
}

/** The commit that is checked out; empty while the branch has none. */
export async function readCurrentHead(repo: Worktree, gitRunner: GitRunner): Promise<string> {
  const args = ['rev-parse', '--verify', 'HEAD'];
  let head: string;
  try {
    head = (await gitRunner(repo.root, args)).stdout.trim();
  } catch (error) {
    if (reportsNoCommit(error)) return '';
    throw error;
  }
  if (/^[0-9a-f]{40,64}$/i.test(head)) return head;
  throw failedAt('sync guard', new ExternalCommandOutputError('git', args, 'an invalid commit id'));
}

/** The commit that a branch names, or an empty text when there is no such branch. */
export async function branchCommit({ root }: Worktree, branch: string): Promise<string> {
  const args = ['rev-parse', '--verify', '--quiet', `refs/heads/${branch}`];
  try {
    return (await runGitCommand(root, args)).stdout.trim();
  } catch (error) {
    if (isExternalCommandExit(error, 1)) return '';
    throw error;
  }
}

/** What is checked out. */
interface Checkout {
  /** Empty while the branch has none. */
  readonly commit: string;
  readonly parents: readonly string[];
  /** Empty while HEAD is detached. */
  readonly branch: string;
}

/** Commit and branch in one look, so that both are of the same moment. */
export async function readCheckout(repo: Worktree, gitRunner: GitRunner): Promise<Checkout> {
  const args = ['rev-parse', 'HEAD', 'HEAD^@', '--symbolic-full-name', 'HEAD'];
  try {
    const lines = (await gitRunner(repo.root, args)).stdout.split('\n').filter(Boolean);
    const [commit = '', ...parents] = lines.slice(0, -1);
    const [, branch = ''] = /^refs\/heads\/(.+)$/.exec(lines.at(-1) ?? '') ?? [];
    return { commit, parents, branch };
  } catch (error) {
    if (!reportsNoCommit(error)) throw error;
    return {
      commit: '',
      parents: [],
      branch: await currentWorktreeBranch(repo.root, { gitRunner }),
    };
  }
}

export async function hasUpstreamBranch(
  { root }: Worktree,
  gitRunner: GitRunner,
): Promise<boolean> {
  const args = ['rev-parse', '--abbrev-ref', '--symbolic-full-name', '@{upstream}'];
  try {
    return (await gitRunner(root, args)).stdout.trim() !== '';
  } catch (error) {
    const output = isExternalCommandExit(error, 128) ? externalCommandOutput(error) : '';
    if (/no upstream configured|no (?:upstream|such) branch|unknown revision/i.test(output))
      return false;
    // A clone of one branch knows the upstream of another without a ref of its own for it.
    if (/not stored as a remote-tracking branch/i.test(output)) return true;
    throw failedAt('preflight', error);
  }
}

export function isAncestor(
  { root }: Worktree,
  ancestor: string,
  descendant: string,
  gitRunner: GitRunner,
): Promise<boolean> {
  return gitConfirms(gitRunner, root, ['merge-base', '--is-ancestor', ancestor, descendant]);
}

export interface CommitCounts {
  readonly ahead: number;
  readonly behind: number;
}

export function remoteCommitCounts(output: string): CommitCounts {
  const counts = /^(\d+)\s+(\d+)$/.exec(output.trim());
  if (counts) return { ahead: Number(counts[1]), behind: Number(counts[2]) };
  const args = ['rev-list', '--left-right', '--count'];
  throw failedAt(
    'compare remote',
    new ExternalCommandOutputError('git', args, 'invalid ahead and behind counts'),
  );
}

/** Counts the commits that only HEAD has, and those that only the remote branch has. */
export async function compareWithRemote(
  repo: Pick<RepositoryInfo, 'root' | 'branch'>,
  gitRunner: GitRunner,
  remote = remoteBranchRef(repo.branch),
): Promise<CommitCounts> {
  const range = `HEAD...${remote}`;
  const args = ['rev-list', '--left-right', '--count', range];
  return remoteCommitCounts((await runStep({ repo }, 'compare remote', gitRunner, args)).stdout);
}
