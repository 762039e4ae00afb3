import { isExternalCommandExit } from '../../external-command.js';
import {
  type CommitCounts,
  compareWithRemote,
  fetchBranch,
  isAncestor,
  remoteBranchRef,
  reportsMissingRemoteBranch,
  silenceLimit,
} from '../git-branch.js';
import type { GitRunner } from '../git-command.js';
import { parseGitOid } from '../git-immutable-snapshot.js';
import { refusal, runnerAt, runStep } from '../git-step.js';
import { gitSyncTranslator, type MessageLanguage } from './git-sync-messages.js';
import { assertMayCreateBranch, type PublicationContext } from './publication-target.js';
import { isOnlySyncAhead } from './waiting-commits.js';

/** Fetches the branch from the origin; answers false while the origin has no such branch. */
export async function fetchRemoteBranch(
  { repo }: PublicationContext,
  gitRunner: GitRunner,
): Promise<boolean> {
  try {
    await fetchBranch(repo, repo.branch, runnerAt('fetch', gitRunner));
    return true;
  } catch (error) {
    // A branch made from another remote branch has that one as upstream.
    if (reportsMissingRemoteBranch(error)) return false;
    throw error;
  }
}

/** Fetches the branch that is to be published; false when the origin is to get it, with consent. */
export async function fetchPublicationTarget(
  context: PublicationContext,
  gitRunner: GitRunner,
): Promise<boolean> {
  const isThere = await fetchRemoteBranch(context, gitRunner);
  if (!isThere) await assertMayCreateBranch(context, gitRunner);
  return isThere;
}

/** How the branch stands to the one on the remote. */
export interface RemotePosition extends CommitCounts {
  /** What the remote branch was at that moment. */
  readonly commit: string;
  /** Whether a sync may publish the branch, on top of what arrived if need be. */
  readonly isPublishable: boolean;
  /** Whether it holds commits that somebody took off the remote, and that must not come back. */
  readonly isOutdated: boolean;
}

type Target = Pick<PublicationContext, 'repo'>;

/** Whether the branch holds commits that were on the remote until somebody took them off. */
async function holdsRemovedCommits({ repo }: Target, gitRunner: GitRunner): Promise<boolean> {
  const remoteRef = remoteBranchRef(repo.branch);
  try {
    const { stdout } = await gitRunner(repo.root, [
      'merge-base',
      '--fork-point',
      remoteRef,
      'HEAD',
    ]);
    return !(await isAncestor(repo, stdout.trim(), remoteRef, gitRunner));
  } catch (error) {
    if (isExternalCommandExit(error, 1)) return false;
    throw error;
  }
}

/** Of an origin with mirrors, some may have a commit that others did not get. */
export async function hasMirrors({ repo }: Target, gitRunner: GitRunner): Promise<boolean> {
  const args = ['remote', 'get-url', '--push', '--all', 'origin'];
  return (await gitRunner(repo.root, args)).stdout.trim().includes('\n');
}

export async function readRemotePosition(
  { repo }: Target,
  gitRunner: GitRunner,
): Promise<RemotePosition> {
  const git = runnerAt('compare remote', gitRunner);
  const remoteRef = ['rev-parse', '--verify', remoteBranchRef(repo.branch)];
  const commit = parseGitOid((await git(repo.root, remoteRef)).stdout);
  const counts = await compareWithRemote(repo, gitRunner, commit);
  const position = { ...counts, commit };
  if (counts.ahead === 0) return { ...position, isPublishable: true, isOutdated: false };
  const isOutdated = await holdsRemovedCommits({ repo }, git);
  // Only the commits of syncs are put on top of the remote's.
  const isPublishable =
    !isOutdated &&
    (counts.behind === 0 || (await isOnlySyncAhead({ repo, gitRunner: git }, commit)));
  return { ...position, isPublishable, isOutdated };
}

/** Refuses a branch that cannot be published by itself, and says why. */
export function assertPublishable(
  remote: RemotePosition | null,
  divergedKey: 'error.divergedSync' | 'error.divergedPublish',
  language: MessageLanguage,
): void {
  if (!remote || remote.isPublishable) return;
  const key = remote.isOutdated ? 'error.outdated' : divergedKey;
  throw refusal('compare remote', gitSyncTranslator(language)(key));
}

/** Asks the remote itself whether its branch holds the commit. */
export async function verifyRemotePublication(
  context: PublicationContext,
  revision: string,
  gitRunner: GitRunner,
): Promise<void> {
  const { repo } = context;
  const { branch } = repo;
  const run = runnerAt('verify publication', gitRunner);
  await fetchBranch(repo, branch, run);
  if (await isAncestor(repo, revision, remoteBranchRef(branch), run)) return;
  const translate = gitSyncTranslator(context);
  throw refusal('verify publication', translate('error.remoteMissingCommit', { branch }));
}

/**
 * Pushes a commit by its id, so that commits made meanwhile do not travel along, and only to the remote
 * branch as it was fetched: one that was deleted there since is not made again.
 */
export async function pushCommit(
  context: PublicationContext,
  commit: string,
  remote: RemotePosition | null,
  gitRunner: GitRunner,
): Promise<void> {
  const { repo, ...language } = context;
  const git = runnerAt('push', gitRunner);
  const target = `refs/heads/${repo.branch}`;
  // With what it expects to find, Git also replaces commits that this one does not follow.
  if (remote && !(await isAncestor(repo, remote.commit, commit, git))) {
    throw refusal('push', gitSyncTranslator(language)('error.overtaken'));
  }
  const isMirrored = await hasMirrors({ repo }, git);
  const lease = isMirrored ? [] : [`--force-with-lease=${target}:${remote?.commit ?? ''}`];
  // With no id in front Git would delete the remote branch.
  const refspec = `${parseGitOid(commit)}:${target}`;
  try {
    // A remote is silent, too, while its hooks look at what came.
    const push = [...silenceLimit(120), 'push', '--progress', ...lease, 'origin', refspec];
    await git(repo.root, push);
  } catch (error) {
    if (isMirrored) {
      // Git remembers as the origin's what only a mirror took. A new ref has no log of it, by which the
      // next fetch would seem to find it taken off.
      const remembered = remoteBranchRef(repo.branch);
      await gitRunner(repo.root, ['update-ref', '-d', remembered]);
      if (remote) await gitRunner(repo.root, ['update-ref', remembered, remote.commit]);
      throw error;
    }
    // A connection may also break between the remote's work and its answer.
    await verifyRemotePublication(context, commit, gitRunner).catch(() => {
      throw error;
    });
  }
}

/** Written as settings, since Git's own command refuses in a clone of one other branch. */
export async function setUpstream(
  context: PublicationContext,
  gitRunner: GitRunner,
): Promise<void> {
  const { branch } = context.repo;
  const set = (name: string, value: string) =>
    runStep(context, 'set upstream', gitRunner, ['config', `branch.${branch}.${name}`, value]);
  await set('remote', 'origin');
  await set('merge', `refs/heads/${branch}`);
}
