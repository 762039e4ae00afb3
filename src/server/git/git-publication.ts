import { isExternalCommandExit } from '../external-command.js';
import { fetchBranchArguments, remoteBranchRef, reportsMissingRemoteBranch } from './git-branch.js';
import type { GitRunner } from './git-command.js';
import { refusal, runStep } from './git-step.js';
import { gitSyncTranslator, type MessageLanguage } from './git-sync-messages.js';
import type { GitSyncRepository } from './git-sync-result.js';

interface PublicationContext extends MessageLanguage {
  readonly repo: GitSyncRepository;
}

/** Fetches the branch from the origin; answers false while the origin has no such branch. */
export async function fetchRemoteBranch(
  context: PublicationContext,
  gitRunner: GitRunner,
): Promise<boolean> {
  try {
    await runStep(context, 'fetch', gitRunner, fetchBranchArguments(context.repo.branch));
    return true;
  } catch (error) {
    // A branch made from another remote branch has that one as upstream.
    if (reportsMissingRemoteBranch(error)) return false;
    throw error;
  }
}

/** Asks the remote itself whether its branch holds the commit. */
export async function verifyRemotePublication(
  context: PublicationContext,
  revision: string,
  gitRunner: GitRunner,
): Promise<void> {
  const { branch } = context.repo;
  await runStep(context, 'verify publication', gitRunner, fetchBranchArguments(branch));
  const args = ['merge-base', '--is-ancestor', revision, remoteBranchRef(branch)];
  try {
    await runStep(context, 'verify publication', gitRunner, args);
  } catch (error) {
    if (!isExternalCommandExit(error, 1)) throw error;
    const translate = gitSyncTranslator(context);
    throw refusal('verify publication', translate('error.remoteMissingCommit', { branch }));
  }
}

/** Pushes a commit by its id, so that commits made meanwhile do not travel along. */
export async function pushCommit(
  context: PublicationContext,
  commit: string,
  gitRunner: GitRunner,
): Promise<void> {
  const target = `${commit}:refs/heads/${context.repo.branch}`;
  await runStep(context, 'push', gitRunner, ['push', 'origin', target]);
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
