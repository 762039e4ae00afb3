import type { RemoteSyncStatus } from '../../../../src/types/git.js';
import { remoteSyncCheckDue, remoteSyncIntervalMs } from '../../../git-sync-ui.js';
import { type RemoteAnswer, remoteRecordAfter } from '../../../remote-record.js';
import { canEditCurrentRepo } from '../../core/edit-right.js';
import { apiUrl, noAnswer, requestJson } from '../../core/requests.js';
import { t } from '../../core/start-values.js';
import { state } from '../../core/state.js';
import { loadGitStatus } from '../refresh-repository.js';
import { reconcileRemoteAutoMergeFailure } from './merge-markers.js';
import {
  discardPreparedAutomaticRemoteMerge,
  prepareAutomaticRemoteMerge,
} from './automatic-merge.js';
import { runGitOperation } from './git-workflow.js';

async function askRemoteStatus(refresh: boolean): Promise<RemoteAnswer> {
  const url = apiUrl('/api/git-remote-status', {
    refresh: refresh ? 1 : 0,
    locale: state.locale,
  });
  const checkedAt = new Date().toISOString();
  const answer = await requestJson<RemoteSyncStatus>(url, { cache: 'no-store' }).catch(
    noAnswer(t('error.noServer')),
  );
  return answer.ok ? answer.data : { ok: false, error: answer.error, checkedAt };
}

/** How the branch stands to the remote. A remote that is away hides no commits that wait for it. */
async function inspectRemote(): Promise<RemoteAnswer> {
  const answer = await askRemoteStatus(true);
  if (answer.ok) return answer;
  const { ahead = 0 } = await askRemoteStatus(false);
  return { ...answer, ahead };
}

/** Looks at the remote, and brings in what others have published. */
export async function loadRemoteSyncStatus(): Promise<void> {
  if (!canEditCurrentRepo() || state.remoteSyncOperation !== '') return;
  // The server holds it for a minute only, and another look would make it stale.
  if (state.remoteSyncPreparedMerge) return;
  state.lastRemoteSyncAttemptAt = Date.now();
  state.remoteSyncBranch = state.currentRepoBranch;
  const isCurrent = await runGitOperation('check', async (isSameWorktree) => {
    const answer = await inspectRemote();
    if (!isSameWorktree()) return false;
    state.remoteSync = remoteRecordAfter(state.remoteSync, answer);
    reconcileRemoteAutoMergeFailure();
    await loadGitStatus();
    return isSameWorktree();
  });
  if (isCurrent) await prepareAutomaticRemoteMerge();
}

/** Agents and editors switch branches too, and what was found out about one is not true of another. */
export async function followBranch(): Promise<void> {
  if (state.remoteSyncBranch === state.currentRepoBranch) return;
  discardPreparedAutomaticRemoteMerge();
  await loadRemoteSyncStatus();
}

const check = () => void loadRemoteSyncStatus().catch(() => undefined);

export function resetRemoteSyncPolling(): void {
  if (state.remoteSyncTimer !== null) clearInterval(state.remoteSyncTimer);
  const interval = remoteSyncIntervalMs(state.gitRemoteCheckIntervalMinutes);
  state.remoteSyncTimer = window.setInterval(check, interval);
}

/** A page that was out of sight has missed its checks. */
export function handleRemoteSyncVisibilityChange(): void {
  const { gitRemoteCheckIntervalMinutes: intervalMinutes, lastRemoteSyncAttemptAt } = state;
  const isDue = remoteSyncCheckDue({ intervalMinutes, lastAttemptAt: lastRemoteSyncAttemptAt });
  if (!document.hidden && isDue) check();
}
