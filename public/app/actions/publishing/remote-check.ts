import type { RemoteSyncStatus } from '../../../../src/types/git.js';
import { remoteSyncCheckDue, remoteSyncIntervalMs } from '../../../git-sync-ui.js';
import { type RemoteAnswer, remoteRecordAfter } from '../../../remote-record.js';
import { canEditCurrentRepo } from '../../core/edit-right.js';
import { noteReturnToPage, untilNothingIsPressed } from '../../core/pressed.js';
import { apiUrl, isAnswerOverdue, refusal, requestJson } from '../../core/requests.js';
import { t } from '../../core/start-values.js';
import { state } from '../../core/state.js';
import { renderGitChangeToolbar } from '../../git/change-toolbar.js';
import { currentWorktree } from '../../repository/worktrees.js';
import { loadGitStatus } from '../refresh-repository.js';
import { prepareAutomaticRemoteMerge } from './automatic-merge.js';
import { runGitOperation } from './git-workflow.js';
import { reconcileRemoteAutoMergeFailure } from './merge-markers.js';

/** Branch and commit that were last compared with the remote. */
let comparedCheckout = '';

async function askRemoteStatus(refresh: boolean): Promise<RemoteAnswer> {
  const url = apiUrl('/api/git-remote-status', {
    refresh: refresh ? 1 : 0,
    locale: state.locale,
  });
  const checkedAt = new Date().toISOString();
  const answer = await requestJson<RemoteSyncStatus>(url, { cache: 'no-store' }).catch(
    (error: unknown) => refusal(t(isAnswerOverdue(error) ? 'error.noRemote' : 'error.noServer')),
  );
  return answer.ok ? answer.data : { ok: false, error: answer.error, checkedAt };
}

/** How the branch stands to the remote. A remote that is away hides no commits that wait for it. */
async function inspectRemote(failure?: RemoteAnswer): Promise<RemoteAnswer> {
  const answer = failure?.remoteOk === false ? failure : await askRemoteStatus(true);
  if (answer.ok) return answer;
  const { ahead = 0 } = await askRemoteStatus(false);
  return { ...answer, ahead };
}

/** Names what is checked out. */
function currentCheckout(): string {
  return `${state.currentRepoBranch} ${currentWorktree()?.head ?? ''}`;
}

/**
 * Looks at the remote, and brings in what others have published. After a publication that failed since
 * the remote gave no answer, it is not asked again.
 */
export async function loadRemoteSyncStatus(failure?: RemoteAnswer): Promise<void> {
  if (!canEditCurrentRepo() || state.remoteSyncOperation !== '') return;
  // The server holds it for a minute only, and another look would make it stale.
  if (state.remoteSyncPreparedMerge) return;
  state.lastRemoteSyncAttemptAt = Date.now();
  comparedCheckout = currentCheckout();
  const isCurrent = await runGitOperation('check', async (isSameWorktree) => {
    const answer = await inspectRemote(failure);
    if (!isSameWorktree()) return false;
    state.remoteSync = remoteRecordAfter(state.remoteSync, answer);
    reconcileRemoteAutoMergeFailure();
    await loadGitStatus();
    return isSameWorktree();
  });
  if (isCurrent) await prepareAutomaticRemoteMerge();
}

/** Whether checks were missed, as they are while the page is out of sight or a merge waits for its writer. */
function isCheckDue(): boolean {
  const { gitRemoteCheckIntervalMinutes: intervalMinutes, lastRemoteSyncAttemptAt } = state;
  if (state.remoteSyncPreparedMerge) return false;
  return remoteSyncCheckDue({ intervalMinutes, lastAttemptAt: lastRemoteSyncAttemptAt });
}

/**
 * The browser opens six connections to a server, for all its windows, and a slow remote keeps one for
 * each that asks. So what nobody pressed for is asked by one window after the other. A page that is out
 * of sight can leave its turn out: it looks when it is shown.
 */
async function lookInTurn(): Promise<void> {
  const { lastRemoteSyncAttemptAt } = state;
  const lookOnce = async () => {
    // The turn may come minutes later.
    await untilNothingIsPressed();
    if (state.lastRemoteSyncAttemptAt === lastRemoteSyncAttemptAt) await loadRemoteSyncStatus();
  };
  // A browser that keeps nothing for the page gives it no turns either.
  await navigator.locks
    .request('remote-check', { ifAvailable: document.hidden }, (lock) => lock && lookOnce())
    .catch(lookOnce);
}

/**
 * Agents and editors commit and switch branches too, and what was found out of one commit is not true
 * of another. The last fetch tells enough: others are asked for news every few minutes only.
 */
export async function followCheckout(): Promise<void> {
  await untilNothingIsPressed();
  const { remoteSync, remoteSyncOperation } = state;
  const isCompared = comparedCheckout === currentCheckout();
  // What waits here others may push: that changes nothing in the checkout.
  if (remoteSyncOperation !== '' || (isCompared && remoteSync.ahead === 0)) return;
  if (!isCompared && (!remoteSync.ok || isCheckDue())) {
    await lookInTurn();
    return;
  }
  comparedCheckout = currentCheckout();
  const answer = await askRemoteStatus(false);
  // Whatever was found out meanwhile is newer.
  if (state.remoteSync !== remoteSync || state.remoteSyncOperation !== '') return;
  if (isCompared && !(answer.ok && answer.ahead === 0)) return;
  // Somebody else may have published this branch since the last fetch.
  if (!answer.ok) {
    await lookInTurn();
    return;
  }
  state.remoteSync = remoteRecordAfter(remoteSync, { ...answer, checkedAt: remoteSync.checkedAt });
  reconcileRemoteAutoMergeFailure();
  renderGitChangeToolbar();
}

export const checkRemote = () => void lookInTurn().catch(() => undefined);

export function resetRemoteSyncPolling(): void {
  if (state.remoteSyncTimer !== null) clearInterval(state.remoteSyncTimer);
  const interval = remoteSyncIntervalMs(state.gitRemoteCheckIntervalMinutes);
  state.remoteSyncTimer = window.setInterval(checkRemote, interval);
}

/** A page that was out of sight has missed its checks. */
export function handleRemoteSyncVisibilityChange(): void {
  noteReturnToPage();
  if (!document.hidden && isCheckDue()) checkRemote();
}

/**
 * A laptop wakes before its network does, and the check at the return to the page has failed by then.
 * Pages out of sight ask when somebody returns to them: all at once they would hold up the one in use.
 */
export function handleReturnOfNetwork(): void {
  if (state.remoteSync.ok === false) state.lastRemoteSyncAttemptAt = 0;
  if (!document.hidden && isCheckDue()) checkRemote();
}
