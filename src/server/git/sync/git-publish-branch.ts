import type { GitSyncResult, PublicationConsent } from '../../../types/git.js';
import { queueGitOperation } from '../../write-queue.js';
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
import { replaySyncs } from './git-replay.js';
import { gitSyncTranslator, type MessageLanguage } from './git-sync-messages.js';
import { failurePayload, type GitSyncRepository } from './git-sync-result.js';
import type { PublicationRun } from './git-sync-run.js';
import { takeIgnoredOut } from './ignored-since.js';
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
  createsBranch = true,
  ...language
}: PublishBranchOptions): Promise<GitSyncResult> {
  const translate = gitSyncTranslator(language);
  const run: PublicationRun = {
    repo,
    locale: translate.locale,
    createsBranch,
    gitRunner,
    commandRunner: runGitCommand,
    driftKind: 'none',
    movedFiles: [],
  };
  const selection = normalizeSelectedFiles(files);
  try {
    assertNamedBranch(repo.branch, named, run);
    await preflightGitSync(run, gitRunner, operationPathExists);
    const changes = await readRepositoryChanges(repo.root, runnerAt('status', gitRunner));
    const { commit: head, branch } = await readCheckout(repo, gitRunner);
    if (branch !== repo.branch) throw checkoutChanged(repo.branch, branch, run);
    if (changes.length > 0 || (await takeIgnoredOut(run, { head, changes })).length > 0) {
      throw refusal('validate', translate('error.uncommittedBeforePublish'));
    }
    const hasUpstream = await hasUpstreamBranch(repo, gitRunner);
    const hasRemote = await fetchPublicationTarget(run, gitRunner);
    const remote = hasRemote ? await readRemotePosition(run, gitRunner) : null;
    assertPublishable(remote, 'error.divergedPublish', run);
    const isWaiting = remote?.ahead !== 0;
    const publishedHead = isWaiting
      ? await queueGitOperation(repo.root, () => replaySyncs(run, head, remote))
      : head;
    if (isWaiting) await pushCommit(run, publishedHead, remote, gitRunner);
    await verifyRemotePublication(run, publishedHead, gitRunner);
    if (!hasUpstream || !remote) await setUpstream(run, gitRunner);
    const { movedFiles } = run;
    return {
      ok: true,
      repo: repo.id,
      branch: repo.branch,
      files: selection,
      publishedHead,
      ...(movedFiles.length > 0 && { movedFiles }),
    };
  } catch (failure) {
    return failurePayload({ ...run, files: selection, failure });
  }
}
