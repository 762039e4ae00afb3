import type { RemoteOperation } from '../../../git-sync-ui.js';
import { type RemoteRecord, UNKNOWN_REMOTE } from '../../../remote-record.js';

/** A merge that the server has proved to fit, and that waits for the right moment. */
export interface PreparedMerge {
  readonly token: string;
  /** The remote version that it brings in. */
  readonly key: string;
  readonly incomingFiles: readonly string[];
  /** The `sourceRevision` that it was prepared with. */
  readonly sourceRevision: number;
}

export interface GitState {
  /** How to bring back changes that an interrupted merge put aside, as the user was last told. */
  recoveryNotes: string;
  remoteSync: RemoteRecord;
  /** Branch and commit that were last compared with the remote. */
  remoteSyncCheckout: string;
  /** At most one operation runs; it is named here from its first step to its last. */
  remoteSyncOperation: RemoteOperation;
  /** Milliseconds since the epoch. */
  lastRemoteSyncAttemptAt: number;
  remoteSyncTimer: number | null;
  remoteSyncPreparedMerge: PreparedMerge | null;
  /** The remote version that only the user can merge. */
  remoteSyncAutoMergeBlockedKey: string;
  /** Whether that is for words that may be other ones at the next check. */
  remoteSyncHasConflict: boolean;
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
    recoveryNotes: '',
    remoteSync: UNKNOWN_REMOTE,
    remoteSyncCheckout: '',
    remoteSyncOperation: '',
    lastRemoteSyncAttemptAt: 0,
    remoteSyncTimer: null,
    remoteSyncPreparedMerge: null,
    remoteSyncAutoMergeBlockedKey: '',
    remoteSyncHasConflict: false,
    remoteSyncAutoMergeDeferredKey: '',
    remoteSyncAutoMergeTimer: null,
    remoteSyncApplyingDocumentPath: '',
    isSharing: false,
  };
}
