import type { RemoteOperation } from '../../../git-sync-ui.js';
import { type RemoteRecord, UNKNOWN_REMOTE } from '../../../remote-record.js';

/** A merge that the server has proved to fit, and that waits for the right moment. */
export interface PreparedMerge {
  readonly token: string;
  /** The remote version that it brings in. */
  readonly key: string;
  readonly incomingFiles: readonly string[];
}

export interface GitState {
  remoteSync: RemoteRecord;
  /** At most one operation runs; it is named here from its first step to its last. */
  remoteSyncOperation: RemoteOperation;
  /** Milliseconds since the epoch. */
  lastRemoteSyncAttemptAt: number;
  remoteSyncTimer: number | null;
  remoteSyncPreparedMerge: PreparedMerge | null;
  /** The remote version that only the user can merge. */
  remoteSyncAutoMergeBlockedKey: string;
  /** The remote version whose merge waits until the user leaves the editor. */
  remoteSyncAutoMergeDeferredKey: string;
  /** The next automatic attempt. */
  remoteSyncAutoMergeTimer: number | null;
  /** The shown document while a merge changes it. */
  remoteSyncApplyingDocumentPath: string;
  /** From the press of the share button to the end of all that it brings about. */
  isSharing: boolean;
}

export function gitState(): GitState {
  return {
    remoteSync: UNKNOWN_REMOTE,
    remoteSyncOperation: '',
    lastRemoteSyncAttemptAt: 0,
    remoteSyncTimer: null,
    remoteSyncPreparedMerge: null,
    remoteSyncAutoMergeBlockedKey: '',
    remoteSyncAutoMergeDeferredKey: '',
    remoteSyncAutoMergeTimer: null,
    remoteSyncApplyingDocumentPath: '',
    isSharing: false,
  };
}
