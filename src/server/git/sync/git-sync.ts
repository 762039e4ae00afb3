import type { GitSyncFailure, PublicationConsent, SyncedFiles } from '../../../types/git.js';
import { queueGitOperation } from '../../write-queue.js';
import { hasUpstreamBranch } from '../git-branch.js';
import { type GitCommandRunner, type GitRunner, runGitCommand } from '../git-command.js';
import { normalizeSelectedFiles } from '../git-selection.js';
import { refusal } from '../git-step.js';
import { type PathTest, preflightGitSync } from './git-preflight.js';
import {
  pushCommit,
  type RemotePosition,
  setUpstream,
  verifyRemotePublication,
} from './git-publication.js';
import { replaySyncs } from './git-replay.js';
import { commitSelection } from './git-sync-commit.js';
import { createGitSyncGuard, type GitSyncGuard } from './git-sync-guard.js';
import { gitSyncTranslator, type MessageLanguage } from './git-sync-messages.js';
import { captureSelection, prepareSync, type SyncPreparation } from './git-sync-preparation.js';
import { failurePayload, type GitSyncRepository } from './git-sync-result.js';
import { assertHeadUnmoved, ownCommit, type SyncRun } from './git-sync-run.js';
import { assertNamedBranch } from './publication-target.js';
import { listWaitingFiles } from './waiting-commits.js';

export interface SyncOptions extends MessageLanguage, PublicationConsent {
  readonly repo: GitSyncRepository;
  readonly files?: readonly string[] | undefined;
  /** Becomes the commit's message. */
  readonly note?: string | undefined;
  readonly allChanges?: boolean | undefined;
  readonly gitRunner?: GitRunner | undefined;
  readonly commandRunner?: GitCommandRunner | undefined;
  readonly syncGuard?: GitSyncGuard | undefined;
  readonly operationPathExists?: PathTest | undefined;
}

async function hasRemainingChanges(run: SyncRun): Promise<boolean> {
  if (await run.guard.isWorktreeClean()) return false;
  run.driftKind = 'post_commit_changed';
  return true;
}

/** Commits the selection; without one, an earlier sync's commit waits to be published. */
async function commitNewChanges(run: SyncRun, preparation: SyncPreparation): Promise<string> {
  const { head } = preparation.worktree;
  const isCommitted = run.files.length > 0 && (await commitSelection(run, preparation));
  if (isCommitted) return ownCommit(run, head);
  await assertHeadUnmoved(run, head);
  return head;
}

/** Commits, and brings that together with what waits and what the remote has. */
async function commitForRemote(run: SyncRun, preparation: SyncPreparation): Promise<string> {
  const { remote } = preparation;
  const commit = await commitNewChanges(run, preparation);
  if (remote?.behind === 0 && remote.ahead === 0) return commit;
  const replayed = await replaySyncs(run, commit, remote);
  await assertHeadUnmoved(run, replayed);
  return replayed;
}

async function publish(
  run: SyncRun,
  commit: string,
  remote: RemotePosition | null,
  hasUpstream: boolean,
): Promise<void> {
  await pushCommit(run, commit, remote, run.gitRunner);
  await verifyRemotePublication(run, commit, run.gitRunner);
  if (!remote || !hasUpstream) await setUpstream(run, run.gitRunner);
}

async function runSync(run: SyncRun, pathExists: PathTest | undefined): Promise<SyncedFiles> {
  const { repo, gitRunner } = run;
  const upstream = hasUpstreamBranch(repo, gitRunner);
  const firstLook = captureSelection(run);
  // The preflight's failure tells more, and would leave this one to nobody.
  firstLook.catch(() => undefined);
  // What waits for the user tells more than that there is no branch meanwhile.
  await Promise.all([preflightGitSync(run, gitRunner, pathExists), upstream.catch(() => false)]);
  const hasUpstream = await upstream;
  const preparation = await prepareSync(run, firstLook);
  // A merge in the middle of its work would have half of it committed.
  const publishedHead = await queueGitOperation(repo.root, () => commitForRemote(run, preparation));
  const [, remainingChanges] = await Promise.all([
    publish(run, publishedHead, preparation.remote, hasUpstream),
    // What is published is no failure only because nobody knows what remains.
    hasRemainingChanges(run).catch(() => true),
  ]);
  const { files, retryCount, driftKind, movedFiles } = run;
  return {
    ok: true,
    repo: repo.id,
    branch: repo.branch,
    files,
    retryCount,
    driftKind,
    remainingChanges,
    publishedHead,
    movedFiles,
  };
}

/** Commits the selected changes and publishes them on the current branch; never rejects. */
export async function syncSelectedFiles({
  repo,
  files,
  note = '',
  allChanges = false,
  gitRunner = runGitCommand,
  commandRunner = runGitCommand,
  syncGuard = createGitSyncGuard({ repo, gitRunner }),
  operationPathExists,
  branch,
  createsBranch = true,
  ...language
}: SyncOptions): Promise<SyncedFiles | GitSyncFailure> {
  const translate = gitSyncTranslator(language);
  const { locale } = translate;
  const selection = normalizeSelectedFiles(files);
  if (!allChanges && selection.length === 0) {
    const failure = refusal('validate', translate('error.selectFiles'));
    return failurePayload({ repo, failure, includeAgentPrompt: false, locale });
  }
  const run: SyncRun = {
    repo,
    locale,
    note: note.trim(),
    allChanges,
    createsBranch,
    gitRunner,
    commandRunner,
    guard: syncGuard,
    files: selection,
    retryCount: 0,
    driftKind: 'none',
    movedFiles: [],
  };
  try {
    assertNamedBranch(repo.branch, branch, run);
    return await runSync(run, operationPathExists);
  } catch (failure) {
    return failurePayload({
      repo,
      files: run.files,
      waitingFiles: await listWaitingFiles(run).catch(() => []),
      failure,
      retryCount: run.retryCount,
      driftKind: run.driftKind,
      movedFiles: run.movedFiles,
      locale,
    });
  }
}
