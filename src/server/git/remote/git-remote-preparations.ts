import { randomBytes } from 'node:crypto';
import type { RemoteSyncCheck, RepositoryChange } from '../../../types/git.js';
import type { RepositoryInfo } from '../../../types/repository.js';
import type { ImmutableGitSnapshot, RebasedGitSnapshot } from '../git-immutable-snapshot.js';
import type { SyncGuardSnapshot } from '../sync/git-sync-guard.js';

export const DEFAULT_REMOTE_MERGE_PREPARATION_TTL_MS = 60_000;

interface Preparation {
  readonly repoId: string;
  readonly repoRoot: string;
  readonly branch: string;
  readonly remote: RemoteSyncCheck;
  /** The worktree as it was when the preparation began. */
  readonly baseline: SyncGuardSnapshot;
  readonly changedFiles: readonly string[];
  /** Removes the preparation's temporary files; never rejects. */
  readonly cleanup: () => Promise<void>;
}

/** A worktree without changes: the branch can be fast-forwarded. */
export interface CleanRemoteMergePreparation extends Preparation {
  readonly kind: 'clean';
}

/** A worktree with changes, which stay uncommitted on top of the remote's. */
export interface DirtyRemoteMergePreparation extends Preparation {
  readonly kind: 'dirty';
  readonly changes: readonly RepositoryChange[];
  readonly snapshot: ImmutableGitSnapshot;
  readonly rebased: RebasedGitSnapshot;
}

export type RemoteMergePreparation = CleanRemoteMergePreparation | DirtyRemoteMergePreparation;

type PreparedRepository = Pick<RepositoryInfo, 'id' | 'root' | 'branch'>;

export interface RemoteMergePreparationStore {
  /** Keeps a preparation, and its files, until it is taken, cancelled or too old. */
  put(preparation: RemoteMergePreparation): string;
  /** Hands the preparation over to the caller, who then has to run its `cleanup`. */
  take(token: string, repo: PreparedRepository): RemoteMergePreparation | null;
  cancel(token: string): Promise<boolean>;
  dispose(): Promise<void>;
}

export function createRemoteMergePreparationStore({
  ttlMs = DEFAULT_REMOTE_MERGE_PREPARATION_TTL_MS,
  schedule = setTimeout,
  cancelSchedule = clearTimeout,
}: {
  readonly ttlMs?: number;
  readonly schedule?: (expire: () => void, delay: number) => NodeJS.Timeout;
  readonly cancelSchedule?: (timer: NodeJS.Timeout) => void;
} = {}): RemoteMergePreparationStore {
  const lifetime = Math.max(1, ttlMs || DEFAULT_REMOTE_MERGE_PREPARATION_TTL_MS);
  const entries = new Map<string, { preparation: RemoteMergePreparation; timer: NodeJS.Timeout }>();

  function remove(token: string): RemoteMergePreparation | null {
    const entry = entries.get(token);
    if (!entry) return null;
    entries.delete(token);
    cancelSchedule(entry.timer);
    return entry.preparation;
  }

  async function cancel(token: string): Promise<boolean> {
    const preparation = remove(token);
    await preparation?.cleanup();
    return preparation !== null;
  }

  return {
    put(preparation) {
      const token = randomBytes(24).toString('hex');
      const timer = schedule(() => void cancel(token), lifetime);
      timer.unref();
      entries.set(token, { preparation, timer });
      return token;
    },
    take(token, repo) {
      const preparation = entries.get(token)?.preparation;
      const isForRepository =
        preparation?.repoId === repo.id &&
        preparation.repoRoot === repo.root &&
        preparation.branch === repo.branch;
      return isForRepository ? remove(token) : null;
    },
    cancel,
    async dispose() {
      await Promise.all([...entries.keys()].map(cancel));
    },
  };
}
