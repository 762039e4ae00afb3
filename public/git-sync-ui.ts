import type { RepositoryChange } from '../src/types/git.js';
import {
  DEFAULT_USER_PREFERENCES,
  normalizeGitRemoteCheckIntervalMinutes,
} from './settings-preferences.js';

const MINUTE = 60_000;

export const REMOTE_SYNC_INTERVAL_MS =
  DEFAULT_USER_PREFERENCES.gitRemoteCheckIntervalMinutes * MINUTE;

export function remoteSyncIntervalMs(intervalMinutes?: unknown): number {
  return normalizeGitRemoteCheckIntervalMinutes(intervalMinutes) * MINUTE;
}

/** Whether the remote shall be checked again, for a page that was out of sight. */
export function remoteSyncCheckDue({
  intervalMinutes,
  lastAttemptAt = 0,
  now = Date.now(),
}: {
  readonly intervalMinutes?: number;
  readonly lastAttemptAt?: number;
  readonly now?: number;
}): boolean {
  return now - lastAttemptAt >= remoteSyncIntervalMs(intervalMinutes);
}

export function hasGitChangesChanged(
  previousChanges: readonly RepositoryChange[] | null | undefined,
  nextChanges: readonly RepositoryChange[] | null | undefined,
): boolean {
  const previous = previousChanges ?? [];
  const next = nextChanges ?? [];
  const members = ['path', 'oldPath', 'status', 'rawStatus'] as const;
  return (
    previous.length !== next.length ||
    previous.some((change, index) =>
      members.some((member) => change[member] !== next[index]?.[member]),
    )
  );
}

/** What the page does with the remote right now; empty when nothing. */
export type RemoteOperation = '' | 'check' | 'prepare' | 'merge' | 'publish';

/** What the sync view offers. */
export interface RemoteSyncDecision {
  readonly shouldAutoMerge: boolean;
  readonly showMergeRemote: boolean;
  readonly canMergeRemote: boolean;
  readonly canRunPrimary: boolean;
  readonly primaryAction: 'publish' | 'check';
  /** On the sidebar's tab; empty when all is in step. */
  readonly badge: string;
}

export function remoteSyncDecision({
  remote,
  localChangeCount = 0,
  canEdit = false,
  operation = '',
  autoMergeFailed = false,
  autoMergeBlocked = false,
  autoMergeDeferred = false,
}: {
  readonly remote?: {
    readonly ok?: boolean | null;
    readonly ahead?: number;
    readonly behind?: number;
  } | null;
  readonly localChangeCount?: number;
  readonly canEdit?: boolean;
  readonly operation?: RemoteOperation;
  readonly autoMergeFailed?: boolean;
  readonly autoMergeBlocked?: boolean;
  readonly autoMergeDeferred?: boolean;
}): RemoteSyncDecision {
  const isBehind = (remote?.behind ?? 0) > 0;
  const isIncoming = remote?.ok === true && isBehind;
  const hasLocalChanges = localChangeCount > 0;
  // A commit whose push failed is as unpublished as a change.
  const hasCommits = (remote?.ahead ?? 0) > 0;
  const canAct = canEdit && operation === '';
  const showMergeRemote = isIncoming && (autoMergeFailed || autoMergeBlocked || autoMergeDeferred);
  return {
    shouldAutoMerge: canAct && isIncoming && !autoMergeBlocked,
    showMergeRemote,
    canMergeRemote: canAct && showMergeRemote,
    canRunPrimary: canAct,
    primaryAction: hasLocalChanges || hasCommits ? 'publish' : 'check',
    badge: hasLocalChanges ? String(localChangeCount) : isBehind ? '↓' : hasCommits ? '↑' : '',
  };
}

/** After these nothing was changed, and the next preparation may succeed. */
const PASSING_FAILURES: readonly (string | undefined)[] = [
  'preparation_expired',
  'remote_changed',
  'workspace_changed',
];

/** Whether a merge failed in a way that only the user can solve. */
export function automaticRemoteMergeFailureIsBlocking(
  answer: { readonly ok?: boolean; readonly code?: string } | null | undefined,
): boolean {
  return answer?.ok !== true && !PASSING_FAILURES.includes(answer?.code);
}

/** How long a merge still waits for the user to pause. */
export function automaticRemoteMergeDelayMs({
  editing = false,
  lastEditAt = 0,
  now = Date.now(),
  idleMs = 1000,
}: {
  readonly editing?: boolean;
  readonly lastEditAt?: number;
  readonly now?: number;
  readonly idleMs?: number;
}): number {
  const hasEdited = editing && Number.isFinite(lastEditAt) && lastEditAt > 0;
  return hasEdited ? Math.max(0, Math.max(0, idleMs) - (now - lastEditAt)) : 0;
}

/** A merge does not change a document under the user's hands, nor behind their back. */
export function automaticRemoteMergeShouldWaitForEditor({
  editing = false,
  currentDocumentAffected = false,
  editorFocused = false,
  applicationFocused = true,
}: {
  readonly editing?: boolean;
  readonly currentDocumentAffected?: boolean;
  readonly editorFocused?: boolean;
  readonly applicationFocused?: boolean;
}): boolean {
  return editing && currentDocumentAffected && (editorFocused || !applicationFocused);
}
