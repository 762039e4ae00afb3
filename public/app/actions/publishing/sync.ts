import type { NewBranch, SyncedFiles } from '../../../../src/types/git.js';
import { remoteRecordAfter } from '../../../remote-record.js';
import { recordTelemetryFeature } from '../../../telemetry.js';
import { showAppDialog } from '../../core/dialog.js';
import { untilNobodyIsDisturbed } from '../../core/page-cover.js';
import { currentRemoteSyncDecision } from '../../core/remote-sync.js';
import { t } from '../../core/start-values.js';
import { state } from '../../core/state.js';
import { showCopyToast } from '../../core/toast.js';
import {
  durationBucket,
  gitSyncDriftKind,
  itemCountBucket,
  retryCountBucket,
} from '../../core/usage-buckets.js';
import { forgetUntoldFailure, showGitSyncFailure } from '../../git/failure-panel.js';
import { refreshCurrentDocument } from '../refresh-document.js';
import { loadGitStatus, loadTree } from '../refresh-repository.js';
import { flushPendingSourceSync } from '../writing/save.js';
import { discardPreparedAutomaticRemoteMerge } from './automatic-merge.js';
import { postWorkflow, runGitOperation, type WorkflowFailure } from './git-workflow.js';
import { clearRemoteAutoMergeFailure } from './merge-markers.js';
import { loadRemoteSyncStatus } from './remote-check.js';

const ERROR_CODES = [
  ['identity', 'identity_missing'],
  ['origin', 'origin_missing'],
  ['conflict', 'conflict'],
  ['commit', 'commit_failed'],
  ['workspace changed', 'workspace_changed'],
  ['head changed', 'head_changed'],
  ['pull', 'pull_failed'],
  ['push', 'push_failed'],
] as const;

function gitSyncTelemetryErrorCode(step = ''): (typeof ERROR_CODES)[number][1] | 'unknown' {
  const found = ERROR_CODES.find(([words]) => step.toLowerCase().includes(words));
  return found?.[1] ?? 'unknown';
}

type SyncAnswer = SyncedFiles | WorkflowFailure;

function countSync(answer: SyncAnswer, fileCount: number, durationMs: number): void {
  recordTelemetryFeature('git.sync', {
    strategy: 'guarded_live_v1',
    result: answer.ok ? 'success' : 'error',
    file_count_bucket: itemCountBucket(fileCount),
    drift_kind: gitSyncDriftKind(answer.driftKind),
    retry_bucket: retryCountBucket(answer.retryCount),
    duration_bucket: durationBucket(durationMs),
    ...(!answer.ok && { error_code: gitSyncTelemetryErrorCode(answer.step) }),
  });
}

async function askForNewBranch(
  { name, commits }: NewBranch,
  isExpected: boolean,
): Promise<boolean> {
  const { confirmed } = await showAppDialog({
    isExpected,
    title: t('sync.newBranchTitle'),
    message: [
      t('sync.newBranch', { branch: name }),
      ...(commits > 0 ? [t('sync.newBranchCommits', { count: commits })] : []),
    ].join('\n\n'),
    confirmText: t('sync.newBranchConfirm'),
    // The answer may come while somebody writes: their next key must not publish.
    initialFocus: 'close',
  });
  return confirmed;
}

async function publish(askedAt: number): Promise<SyncAnswer> {
  const publishTo = async (branch: string, createsBranch = false) => {
    await flushPendingSourceSync();
    const request = { allChanges: true, branch, createsBranch };
    return postWorkflow<SyncedFiles>('/api/git-sync', request);
  };
  try {
    const answer = await publishTo(state.currentRepoBranch);
    const newBranch = answer.ok ? undefined : answer.newBranch;
    if (!newBranch) return answer;
    const { name: branch } = newBranch;
    const isExpected = await untilNobodyIsDisturbed(askedAt);
    // The question waits for whoever writes, and an agent may have left the branch by then.
    if (branch !== state.currentRepoBranch) return await publishTo(branch);
    if (!(await askForNewBranch(newBranch, isExpected))) return answer;
    return await publishTo(branch, true);
  } catch (error) {
    return { ok: false, error: (error instanceof Error && error.message) || t('error.sync') };
  }
}

/** The changes are out, whatever becomes of the page's own view of them. */
async function showPublished(): Promise<void> {
  clearRemoteAutoMergeFailure();
  const now = new Date().toISOString();
  state.remoteSync = remoteRecordAfter(state.remoteSync, {
    ok: true,
    state: 'current',
    ahead: 0,
    behind: 0,
    incomingCount: 0,
    incomingFiles: [],
    checkedAt: now,
    updatedAt: now,
  });
  showCopyToast(t('toast.syncComplete'));
  await loadTree({ force: true });
  await loadGitStatus();
  await refreshCurrentDocument();
}

/** Publishes everything that is saved here and not published yet. */
async function submitGitSync(): Promise<void> {
  const { canRunPrimary, primaryAction } = currentRemoteSyncDecision();
  if (!canRunPrimary || primaryAction !== 'publish') return;
  forgetUntoldFailure();
  discardPreparedAutomaticRemoteMerge();
  const files = state.gitChanges.map(({ path }) => path);
  const start = performance.now();
  const answer = await runGitOperation('publish', async () => {
    const result = await publish(start);
    countSync(result, files.length, performance.now() - start);
    if (result.ok) await showPublished().catch(() => undefined);
    else void showGitSyncFailure({ files, ...result }, start);
    return result;
  });
  // The commit may have been made all the same, and waits for the next try.
  if (!answer.ok) await loadRemoteSyncStatus(answer);
}

/** The one button of the Sync view. */
export async function handlePrimaryGitSyncAction(): Promise<void> {
  const { canRunPrimary, primaryAction } = currentRemoteSyncDecision();
  if (!canRunPrimary) return;
  await (primaryAction === 'publish' ? submitGitSync() : loadRemoteSyncStatus());
}
