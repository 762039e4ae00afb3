export type RepositoryChangeStatus =
  | 'untracked'
  | 'deleted'
  | 'added'
  | 'renamed'
  | 'copied'
  | 'modified';

/** One entry of Git's status. */
export interface RepositoryChange {
  readonly path: string;
  /** Where a renamed or copied file came from. */
  readonly oldPath?: string;
  readonly status: RepositoryChangeStatus;
  /** The two status letters as Git prints them. */
  readonly rawStatus: string;
}

export interface GitStatusPayload {
  readonly repo: string;
  readonly branch: string;
  readonly changes: readonly RepositoryChange[];
  /** How to bring back local changes that an interrupted merge left outside the files, if any. */
  readonly recovery?: readonly string[];
}

/** What somebody was told before they chose to publish: meanwhile another branch may be checked out. */
export interface PublicationConsent {
  /** The branch that was named. No other one is published. */
  readonly branch?: string | undefined;
  /** False for whoever is to be asked first where the origin does not have the branch. */
  readonly createsBranch?: boolean | undefined;
}

/** A branch that the origin gets only when somebody agrees. */
export interface NewBranch {
  readonly name: string;
  /** How many commits that were made before go along. */
  readonly commits: number;
}

export interface GitSyncRequest extends PublicationConsent {
  readonly files?: readonly string[];
  /** Becomes the commit's message. */
  readonly note?: string;
  /** Sync every change, whatever `files` says. */
  readonly allChanges?: boolean;
}

/** A file that somebody renamed at the remote, and that has moved here as well. */
export interface MovedFile {
  readonly from: string;
  readonly to: string;
}

/** How the worktree moved while it was synced. */
export type GitSyncDrift = 'none' | 'content_changed' | 'head_changed' | 'post_commit_changed';

interface PublishedBranch {
  readonly ok: true;
  readonly repo: string;
  readonly branch: string;
  readonly files: readonly string[];
  /** The commit that the remote was found to hold. */
  readonly publishedHead: string;
  readonly movedFiles?: readonly MovedFile[];
}

export interface SyncedFiles extends PublishedBranch {
  /** How often the preparation was repeated because the worktree moved. */
  readonly retryCount: number;
  readonly driftKind: GitSyncDrift;
  /** The worktree still had changes after the commit. */
  readonly remainingChanges: boolean;
}

export interface GitSyncFailure {
  readonly ok: false;
  readonly repo: string;
  readonly branch: string;
  readonly files: readonly string[];
  readonly step: string;
  readonly error: string;
  readonly retryCount: number;
  readonly driftKind: GitSyncDrift;
  readonly resultTitle: string;
  readonly resultHelp: string;
  /** Empty when the failure needs no help of an agent. */
  readonly agentPrompt: string;
  /** The files may have moved before something failed. */
  readonly movedFiles?: readonly MovedFile[];
  /** Set when nothing else is missing than the user's consent. */
  readonly newBranch?: NewBranch;
  /** Set when the remote could not be reached. */
  readonly remoteOk?: false;
}

export type GitSyncResult = PublishedBranch | SyncedFiles | GitSyncFailure;

/** How the current branch stands to its counterpart on the remote. */
export interface RemoteSyncCheck {
  readonly ok: true;
  readonly repo: string;
  readonly branch: string;
  readonly checkedAt: string;
  readonly head: string;
  readonly remoteCommit: string;
  readonly remoteRef: string;
  /** Commits that only the branch has. */
  readonly ahead: number;
  /** Commits that only the remote has. */
  readonly behind: number;
  readonly state: 'current' | 'local_ahead' | 'remote_ahead' | 'diverged';
  readonly localChangeCount: number;
  /** Paths that the remote's commits would change here. */
  readonly incomingFiles: readonly string[];
  readonly incomingCount: number;
}

export interface RemoteSyncCheckFailure {
  readonly ok: false;
  readonly repo: string;
  readonly branch: string;
  readonly checkedAt: string;
  readonly code: 'no_branch' | 'no_remote_branch' | 'check_failed';
  readonly state: 'unavailable';
  readonly error: string;
  /** Commits of a branch that the remote does not have yet. */
  readonly ahead: number;
  readonly behind: 0;
  readonly incomingFiles: readonly [];
  readonly incomingCount: 0;
}

export type RemoteSyncStatus = RemoteSyncCheck | RemoteSyncCheckFailure;

export type RemoteMergeMode = 'fast_forward' | 'preserve_local_changes';

export interface NoRemoteMerge extends RemoteSyncCheck {
  readonly prepared: false;
  readonly applied: false;
  readonly mode: 'none';
}

export interface PreparedRemoteMerge extends RemoteSyncCheck {
  readonly prepared: true;
  readonly applied: false;
  readonly mode: RemoteMergeMode;
  /** The only handle on the preparation, valid once and for a minute. */
  readonly preparationToken: string;
  readonly changes: readonly RepositoryChange[];
}

export interface AppliedRemoteMerge extends RemoteSyncCheck {
  readonly applied: true;
  readonly mode: RemoteMergeMode;
  readonly changes: readonly RepositoryChange[];
  readonly movedFiles?: readonly MovedFile[];
  readonly updatedAt: string;
}

export type RemoteMergeFailureCode =
  | RemoteSyncCheckFailure['code']
  | 'remote_changed'
  | 'workspace_changed'
  | 'diverged'
  | 'local_changes_require_confirmation'
  | 'conflict'
  | 'merge_failed'
  | 'preparation_expired'
  | 'recovery_required';

/** What a failure still tells about a remote that answered. */
export interface ReachableRemote extends Pick<
  RemoteSyncCheck,
  'head' | 'remoteCommit' | 'ahead' | 'behind' | 'incomingCount' | 'incomingFiles' | 'state'
> {
  readonly remoteOk: true;
}

export interface RemoteMergeFailure extends Partial<ReachableRemote> {
  readonly ok: false;
  readonly repo: string;
  readonly branch: string;
  readonly checkedAt: string;
  readonly code: RemoteMergeFailureCode;
  readonly step: string;
  readonly error: string;
  readonly files: readonly string[];
  readonly resultTitle: string;
  readonly resultHelp: string;
  /** Empty when the failure needs no help of an agent. */
  readonly agentPrompt: string;
}

export type RemoteMergeResult =
  | NoRemoteMerge
  | PreparedRemoteMerge
  | AppliedRemoteMerge
  | RemoteMergeFailure;

export interface SharePublicationFailure {
  readonly ok: false;
  readonly code: string;
  readonly step: string;
  readonly error: string;
  /** The whole publication may be tried again. */
  readonly retryable: true;
  readonly agentPrompt: string;
}

/** A shared document's link. What a publication before it did or failed to do stands beside. */
export type SharePublicationResult =
  | { readonly ok: true; readonly url: string; readonly published: false }
  | ((PublishedBranch | SyncedFiles) & { readonly url: string; readonly published: true })
  | (SharePublicationFailure & Partial<Omit<GitSyncFailure, 'ok'>>)
  | (SharePublicationFailure & Omit<PublishedBranch | SyncedFiles, 'ok'>);
