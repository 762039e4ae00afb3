import { formatRemoteSyncTime } from '../../remote-record.js';
import type { WorkbenchMessageKey } from '../../workbench-locales.js';
import { elements } from '../core/elements.js';
import {
  currentRemoteAutoMergeKey,
  currentRemoteSyncDecision,
  isEditorMode,
} from '../core/remote-sync.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { setUiTooltip } from '../core/tooltips.js';

/** "1 file" or "3 files": a count has a text for one and a text for more. */
function countLabel(count: number, one: WorkbenchMessageKey, more: WorkbenchMessageKey): string {
  return count === 1 ? t(one) : t(more, { count });
}

function remoteSyncStatusLabel(): string {
  const { ok, state: remoteState, ahead, behind, incomingCount } = state.remoteSync;
  switch (state.remoteSyncOperation) {
    case 'check':
      return t('remote.checking');
    case 'prepare':
      return t('remote.preparingMerge');
    case 'merge':
      return t('action.mergingRemote');
    case 'publish':
    case '':
      break;
  }
  if (state.remoteSync.isBranchMissing) return t('remote.noBranch');
  if (ok !== true) return t(remoteState === 'checking' ? 'remote.checking' : 'remote.unavailable');
  if (remoteState === 'diverged') return t('remote.diverged');
  if (behind > 0) {
    return countLabel(incomingCount || behind, 'remote.incomingOne', 'remote.incoming');
  }
  return t(ahead > 0 ? 'remote.waiting' : 'remote.current');
}

function remoteSyncDetailLabel(): string {
  const { updatedAt, checkedAt } = state.remoteSync;
  const updated = formatRemoteSyncTime(updatedAt, state.locale);
  if (updated) return t('remote.lastUpdated', { time: updated });
  const checked = formatRemoteSyncTime(checkedAt, state.locale);
  return checked && t('remote.lastChecked', { time: checked });
}

function localChangesLabel(): string {
  const { length: count } = state.gitChanges;
  if (count > 0) return countLabel(count, 'git.localChangeOne', 'git.localChangeCount');
  return t(state.remoteSync.ahead > 0 ? 'git.waitingCommits' : 'git.noLocalChanges');
}

function primaryLabel(action: 'publish' | 'check'): string {
  switch (state.remoteSyncOperation) {
    case 'publish':
      return t('action.syncing');
    case 'check':
      return t('action.checkingRemote');
    case 'prepare':
      return t('remote.preparingMerge');
    case 'merge':
    case '':
      return t(action === 'publish' ? 'action.syncAndPublish' : 'action.checkRemote');
  }
}

type MergeStage = 'applying' | 'preparing' | 'pending';

const STAGE_TEXTS: Readonly<
  Record<MergeStage, readonly [label: WorkbenchMessageKey, title: WorkbenchMessageKey]>
> = {
  applying: ['action.mergingRemote', 'action.mergingRemote'],
  preparing: ['remote.preparingMerge', 'remote.preparingMerge'],
  pending: ['remote.mergePendingEditing', 'remote.mergePendingEditingTitle'],
};

function documentMergeStage(): MergeStage | null {
  const path = state.currentDocument?.path;
  if (!path) return null;
  const { remoteSyncOperation: operation, remoteSyncAutoMergeDeferredKey: deferredKey } = state;
  if (operation === 'merge' && state.remoteSyncApplyingDocumentPath === path) return 'applying';
  if (!isEditorMode() || !state.remoteSync.incomingFiles.includes(path)) return null;
  if (operation === 'prepare') return 'preparing';
  return deferredKey !== '' && deferredKey === currentRemoteAutoMergeKey() ? 'pending' : null;
}

/** Tells beside the document what a merge is about to do with it. */
function renderDocumentRemoteMergeStatus(): void {
  const { documentRemoteMergeStatus: banner } = elements;
  const stage = documentMergeStage();
  const [label, title] = stage ? STAGE_TEXTS[stage] : [];
  banner.hidden = stage === null;
  banner.textContent = label ? t(label) : '';
  banner.title = title ? t(title) : '';
  if (stage) banner.dataset['state'] = stage;
  else delete banner.dataset['state'];
}

/** Draws all that the page says of unpublished changes and of the remote. */
export function renderGitChangeToolbar(): void {
  const decision = currentRemoteSyncDecision();
  const { gitChangeLabel, gitMergeRemote, gitRemoteDetail, gitRemoteStatus, gitSyncOpen } =
    elements;
  const { error } = state.remoteSync;
  elements.gitChangeToolbar.hidden = state.sidebarTab !== 'sync';
  elements.gitChangeToolbar.classList.toggle('has-waiting-commits', state.remoteSync.ahead > 0);
  gitChangeLabel.textContent = localChangesLabel();
  gitChangeLabel.title = localChangesLabel();
  elements.sidebarSyncCount.textContent = decision.badge;
  elements.sidebarSyncCount.hidden = decision.badge === '';
  gitRemoteStatus.textContent = remoteSyncStatusLabel();
  gitRemoteStatus.title = error;
  gitRemoteDetail.textContent = remoteSyncDetailLabel();
  gitRemoteDetail.title = error;
  gitMergeRemote.hidden = !decision.showMergeRemote;
  gitMergeRemote.disabled = !decision.canMergeRemote;
  const isMerging = state.remoteSyncOperation === 'merge';
  gitMergeRemote.textContent = t(isMerging ? 'action.mergingRemote' : 'action.mergeRemote');
  gitSyncOpen.disabled = !decision.canRunPrimary;
  gitSyncOpen.textContent = primaryLabel(decision.primaryAction);
  const branch = decision.primaryAction === 'publish' ? state.currentRepoBranch : '';
  setUiTooltip(gitSyncOpen, branch && t('git.publishTo', { branch }));
  renderDocumentRemoteMergeStatus();
}
