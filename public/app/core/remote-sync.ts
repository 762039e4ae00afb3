// Questions to what the page knows of the remote.
import { type RemoteSyncDecision, remoteSyncDecision } from '../../git-sync-ui.js';
import { canEditCurrentDocument, canEditCurrentRepo } from './edit-right.js';
import { state } from './state.js';

/** Names the worktree: an answer that arrives for another one is dropped. */
export function remoteSyncScope(): string {
  return JSON.stringify([state.currentRepo, state.currentWorktreeId]);
}

/** Names one version of the remote in one worktree; empty while none is known. */
export function currentRemoteAutoMergeKey(): string {
  const { remoteCommit } = state.remoteSync;
  return remoteCommit && `${remoteSyncScope()} ${remoteCommit}`;
}

export function currentRemoteSyncDecision(): RemoteSyncDecision {
  const key = currentRemoteAutoMergeKey();
  return remoteSyncDecision({
    remote: state.remoteSync,
    localChangeCount: state.gitChanges.length,
    canEdit: canEditCurrentRepo(),
    operation: state.remoteSyncOperation,
    autoMergeBlocked: key !== '' && key === state.remoteSyncAutoMergeBlockedKey,
    autoMergeDeferred: key !== '' && key === state.remoteSyncAutoMergeDeferredKey,
  });
}

/** Whether somebody may be writing in the shown document. */
export function isEditorMode(): boolean {
  return state.mode !== 'preview' && canEditCurrentDocument();
}
