import type { ReachableRemote } from '../src/types/git.js';

/** What the page knows of the branch's counterpart on the remote. */
export interface RemoteRecord extends Pick<ReachableRemote, 'head' | 'remoteCommit'> {
  /** Null until the first answer; false while the remote cannot be judged. */
  readonly ok: boolean | null;
  readonly state: ReachableRemote['state'] | 'checking' | 'unavailable';
  /** ISO 8601, empty before the first. */
  readonly checkedAt: string;
  /** Of the last merge or publication. */
  readonly updatedAt: string;
  readonly ahead: number;
  readonly behind: number;
  readonly incomingCount: number;
  readonly incomingFiles: readonly string[];
  readonly error: string;
  /** The remote was asked, and has no branch of this name: it is new, or was merged or renamed there. */
  readonly isBranchMissing: boolean;
}

export const UNKNOWN_REMOTE: RemoteRecord = {
  ok: null,
  state: 'checking',
  checkedAt: '',
  updatedAt: '',
  ahead: 0,
  behind: 0,
  incomingCount: 0,
  incomingFiles: [],
  head: '',
  remoteCommit: '',
  error: '',
  isBranchMissing: false,
};

/** Any answer of a check, a merge or a publication. */
export interface RemoteAnswer extends Partial<Omit<RemoteRecord, 'ok' | 'isBranchMissing'>> {
  readonly ok?: boolean | null;
  /** A merge that failed may still have found the remote. */
  readonly remoteOk?: boolean;
  readonly code?: string;
}

/** The record after an answer: what that does not tell stays, but an old error does not. */
export function remoteRecordAfter(record: RemoteRecord, answer: RemoteAnswer): RemoteRecord {
  const ok = answer.remoteOk === true || (answer.ok ?? record.ok);
  return {
    ok,
    state: answer.state ?? (ok === false ? 'unavailable' : record.state),
    checkedAt: answer.checkedAt ?? record.checkedAt,
    updatedAt: answer.updatedAt ?? record.updatedAt,
    ahead: answer.ahead ?? record.ahead,
    behind: answer.behind ?? record.behind,
    incomingCount: answer.incomingCount ?? record.incomingCount,
    incomingFiles: answer.incomingFiles ?? record.incomingFiles,
    head: answer.head ?? record.head,
    remoteCommit: answer.remoteCommit ?? record.remoteCommit,
    error: answer.error ?? '',
    isBranchMissing: answer.code === 'no_remote_branch',
  };
}

/** A time as people read it: today without its date. Empty for no time. */
export function formatRemoteSyncTime(value: string, locale: string, now = new Date()): string {
  const time = new Date(value);
  if (Number.isNaN(time.getTime())) return '';
  const date = time.toDateString() === now.toDateString() ? {} : DATE;
  return time.toLocaleString(locale, { ...date, hour: '2-digit', minute: '2-digit' });
}

const DATE = { month: 'short', day: 'numeric' } as const;
