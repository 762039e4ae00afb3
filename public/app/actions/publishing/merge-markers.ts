// Which version of the remote is not merged by itself, and why.
import { currentRemoteAutoMergeKey } from '../../core/remote-sync.js';
import { state } from '../../core/state.js';

export function clearRemoteAutoMergeFailure(): void {
  state.remoteSyncAutoMergeBlockedKey = '';
  state.remoteSyncAutoMergeDeferredKey = '';
}

/** A newer version of the remote may fit where the last one did not. */
export function reconcileRemoteAutoMergeFailure(): void {
  const { remoteSync, remoteSyncAutoMergeBlockedKey: blockedKey } = state;
  const isOutdated = blockedKey !== '' && blockedKey !== currentRemoteAutoMergeKey();
  if (remoteSync.behind === 0 || isOutdated) clearRemoteAutoMergeFailure();
}
