import type { AppliedRemoteMerge, NoRemoteMerge } from '../../../../src/types/git.js';
import { remoteRecordAfter } from '../../../remote-record.js';
import { currentRemoteAutoMergeKey, currentRemoteSyncDecision } from '../../core/remote-sync.js';
import { t } from '../../core/start-values.js';
import { state } from '../../core/state.js';
import { showCopyToast } from '../../core/toast.js';
import { commitOpenCell } from '../../editing/editor-host.js';
import { forgetUntoldFailure, showGitSyncFailure } from '../../git/failure-panel.js';
import { loadGitStatus } from '../refresh-repository.js';
import { flushPendingSourceSync } from '../writing/save.js';
import {
  discardPreparedAutomaticRemoteMerge,
  handleRemoteMergeFailure,
  showMergedFiles,
} from './automatic-merge.js';
import { postWorkflow, runGitOperation } from './git-workflow.js';
import { whileMergeLocked } from './merge-lock.js';

async function mergeRemote(isCurrent: () => boolean): Promise<void> {
  const askedAt = performance.now();
  const { incomingFiles } = state.remoteSync;
  await flushPendingSourceSync();
  await loadGitStatus();
  if (!isCurrent()) return;
  const answer = await postWorkflow<AppliedRemoteMerge | NoRemoteMerge>('/api/git-merge-remote', {
    allowLocalChanges: true,
    refresh: true,
  });
  if (!isCurrent()) return;
  state.remoteSync = remoteRecordAfter(state.remoteSync, answer);
  if (answer.ok) {
    await showMergedFiles([...incomingFiles, ...answer.incomingFiles]);
    showCopyToast(t('toast.remoteMerged'));
    return;
  }
  // The remote may have moved on since the last check, and its next version has to be merged by hand, too.
  if (state.remoteSync.ok) await handleRemoteMergeFailure(answer, currentRemoteAutoMergeKey());
  // Where it did not answer, what waits for the writer still fits.
  else await loadGitStatus();
  if (answer.agentPrompt) void showGitSyncFailure(answer, askedAt);
  // What Git said follows in further lines.
  else showCopyToast(answer.error.split('\n')[0] ?? '');
}

/** The merge that the user asks for, after the automatic one could not be done. */
export async function mergeRemoteIntoWorkspaceManually(): Promise<void> {
  if (!currentRemoteSyncDecision().canMergeRemote) return;
  forgetUntoldFailure();
  discardPreparedAutomaticRemoteMerge();
  // The flush would be too late for it: the editor is locked by then.
  commitOpenCell();
  try {
    await runGitOperation('merge', (isCurrent) => whileMergeLocked(() => mergeRemote(isCurrent)));
  } catch (error) {
    showCopyToast((error instanceof Error && error.message) || t('error.sync'));
  }
}
