import type { GitSyncResult, PublicationConsent } from '../../../types/git.js';
import { hasUpstreamBranch, readCheckout } from '../git-branch.js';
import { type GitRunner, runGitCommand } from '../git-command.js';
import { normalizeSelectedFiles } from '../git-selection.js';
import { readRepositoryChanges } from '../git-status.js';
import { refusal, runnerAt } from '../git-step.js';
import { type PathTest, preflightGitSync } from './git-preflight.js';
import {
  assertPublishable,
  fetchPublicationTarget,
  pushCommit,
  readRemotePosition,
  setUpstream,
  verifyRemotePublication,
} from './git-publication.js';
import { gitSyncTranslator, type MessageLanguage } from './git-sync-messages.js';
import { failurePayload, type GitSyncRepository } from './git-sync-result.js';
import { syncSelectedFiles } from './git-sync.js';
import { assertNamedBranch, checkoutChanged } from './publication-target.js';

interface PublishBranchOptions extends MessageLanguage, PublicationConsent {
  readonly repo: GitSyncRepository;
  /** Only reported back. */
  readonly files?: readonly string[];
  readonly gitRunner?: GitRunner | undefined;
  readonly operationPathExists?: PathTest | undefined;
}

/** Publishes the commits of a clean worktree's branch; commits nothing and never rejects. */
export async function publishCurrentBranch({
  repo,
  files = [],
  gitRunner = runGitCommand,
  operationPathExists,
  branch: named,
  createsBranch = false,
  ...language
}: PublishBranchOptions): Promise<GitSyncResult> {
  const translate = gitSyncTranslator(language);
  const context = { repo, locale: translate.locale, createsBranch };
  const selection = normalizeSelectedFiles(files);
  try {
    assertNamedBranch(repo.branch, named, context);
    await preflightGitSync(context, gitRunner, operationPathExists);
    const changes = await readRepositoryChanges(repo.root, runnerAt('status', gitRunner));
    if (changes.length > 0) {
      throw refusal('validate', translate('error.uncommittedBeforePublish'));
    }
    const { commit: head, branch } = await readCheckout(repo, gitRunner);
    if (branch !== repo.branch) throw checkoutChanged(repo.branch, branch, context);
    const hasUpstream = await hasUpstreamBranch(repo, gitRunner);
    const hasRemote = await fetchPublicationTarget(context, gitRunner);
    const remote = hasRemote ? await readRemotePosition(context, gitRunner) : null;
    assertPublishable(remote, 'error.divergedPublish', context);
    if (remote?.hasWaitingSyncs) {
      // A sync puts them on top of what arrived, as one.
      return await syncSelectedFiles({ ...context, waitingOnly: true, gitRunner });
    }
    if (!remote || remote.ahead > 0) await pushCommit(context, head, remote === null, gitRunner);
    await verifyRemotePublication(context, head, gitRunner);
    if (!hasUpstream || !remote) await setUpstream(context, gitRunner);
    return { ok: true, repo: repo.id, branch: repo.branch, files: selection, publishedHead: head };
  } catch (failure) {
    return failurePayload({ ...context, files: selection, failure });
  }
}
