import type { GitSyncFailure, SyncedFiles } from '../../types/git.js';
import { type GitRunner, runGitCommand } from './git-command.js';
import { commandErrorText } from './git-error-text.js';
import { type PathTest, preflightGitSync } from './git-preflight.js';
import { pushCommit, setUpstream, verifyRemotePublication } from './git-publication.js';
import { replayOnRemote } from './git-replay.js';
import { normalizeSelectedFiles } from './git-selection.js';
import { refusal, stepOf } from './git-step.js';
import { commitSelection } from './git-sync-commit.js';
import { createGitSyncGuard, type GitSyncGuard } from './git-sync-guard.js';
import { gitSyncTranslator, type MessageLanguage } from './git-sync-messages.js';
import { prepareSync } from './git-sync-preparation.js';
import { failurePayload, type GitSyncRepository } from './git-sync-result.js';
import { assertHeadUnmoved, type SyncRun } from './git-sync-run.js';

export interface SyncOptions extends MessageLanguage {
  readonly repo: GitSyncRepository;
  readonly files?: readonly string[] | undefined;
  /** Becomes the commit's message. */
  readonly note?: string | undefined;
  readonly allChanges?: boolean | undefined;
  readonly gitRunner?: GitRunner | undefined;
  readonly syncGuard?: GitSyncGuard | undefined;
  readonly operationPathExists?: PathTest | undefined;
}

async function runSync(run: SyncRun, pathExists: PathTest | undefined): Promise<SyncedFiles> {
  const { repo, gitRunner, guard } = run;
  await preflightGitSync(run, gitRunner, pathExists);
  const { worktree, remote } = await prepareSync(run);
  await commitSelection(run, worktree);

  const isBehind = remote !== null && remote.behind > 0;
  const [commit, isClean] = await Promise.all([guard.currentHead(), guard.isWorktreeClean()]);
  const remainingChanges = !isClean;
  if (remainingChanges) {
    run.driftKind = 'post_commit_changed';
    if (isBehind) {
      throw refusal('workspace changed', gitSyncTranslator(run)('error.postCommitChanged'));
    }
  }
  const publishedHead = isBehind ? await replayOnRemote(run, commit, worktree.head) : commit;

  await assertHeadUnmoved(run, publishedHead);
  await pushCommit(run, publishedHead, gitRunner);
  await verifyRemotePublication(run, publishedHead, gitRunner);
  if (!remote) await setUpstream(run, gitRunner);
  const { files, retryCount, driftKind } = run;
  return {
    ok: true,
    repo: repo.id,
    branch: repo.branch,
    files,
    retryCount,
    driftKind,
    remainingChanges,
    publishedHead,
  };
}

/** Commits the selected changes and publishes them on the current branch; never rejects. */
export async function syncSelectedFiles({
  repo,
  files,
  note = '',
  allChanges = false,
  gitRunner = runGitCommand,
  syncGuard = createGitSyncGuard({ repo, gitRunner }),
  operationPathExists,
  ...language
}: SyncOptions): Promise<SyncedFiles | GitSyncFailure> {
  const translate = gitSyncTranslator(language);
  const { locale } = translate;
  const selection = normalizeSelectedFiles(files);
  if (!allChanges && selection.length === 0) {
    const error = translate('error.selectFiles');
    return failurePayload({ repo, step: 'validate', error, includeAgentPrompt: false, locale });
  }
  const run: SyncRun = {
    repo,
    locale,
    note: note.trim(),
    allChanges,
    gitRunner,
    guard: syncGuard,
    files: selection,
    retryCount: 0,
    driftKind: 'none',
  };
  try {
    return await runSync(run, operationPathExists);
  } catch (error) {
    return failurePayload({
      repo,
      files: run.files,
      step: stepOf(error) || 'git',
      error: commandErrorText(error, { locale }),
      retryCount: run.retryCount,
      driftKind: run.driftKind,
      locale,
    });
  }
}
