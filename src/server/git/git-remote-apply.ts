import type { AppliedRemoteMerge, RemoteMergeFailure, RemoteMergeResult } from '../../types/git.js';
import { currentWorktreeBranch } from '../repository/git-worktrees.js';
import { runGitCommand } from './git-command.js';
import { fastForward } from './git-fast-forward.js';
import { parseGitOid } from './git-immutable-snapshot.js';
import { assertNoGitOperationInProgress } from './git-preflight.js';
import { applyPreparedDirtyRemoteMerge } from './git-remote-dirty-merge.js';
import { remoteSyncTranslator } from './git-remote-messages.js';
import {
  createRemoteMergePreparationStore,
  type RemoteMergePreparationStore,
} from './git-remote-preparations.js';
import {
  prepareRemoteChanges,
  type RemoteMergeOptions,
  type RemotePreparationOptions,
} from './git-remote-prepare.js';
import {
  interruptedRemoteMerge,
  preparedRemoteMergeDriftFailure,
  remoteMergeFailure,
  successfulRemoteMerge,
} from './git-remote-results.js';
import { runStep } from './git-step.js';
import { createGitSyncGuard, hasDrifted } from './git-sync-guard.js';

/** The second phase of a remote merge: applies what was prepared, unless anything moved since. */
export async function applyPreparedRemoteChanges({
  repo,
  preparationToken = '',
  preparationStore,
  locale: wantedLocale,
  language,
  gitRunner = runGitCommand,
  snapshotCommandRunner: commandRunner = runGitCommand,
  operationPathExists,
  now = () => new Date(),
}: RemoteMergeOptions & {
  readonly preparationToken?: string;
  readonly preparationStore: RemoteMergePreparationStore;
}): Promise<AppliedRemoteMerge | RemoteMergeFailure> {
  const translate = remoteSyncTranslator({ locale: wantedLocale, language });
  const preparation = preparationStore.take(preparationToken, repo);
  if (!preparation) {
    const remote = { ok: false, checkedAt: now().toISOString() } as const;
    return remoteMergeFailure(
      { repo, translate, remote },
      {
        code: 'preparation_expired',
        step: 'load prepared remote merge',
        error: translate('error.preparationExpired'),
      },
    );
  }

  const { remote, baseline, changedFiles } = preparation;
  const context = { repo, translate, remote, gitRunner, commandRunner };
  const drifted = (code: 'remote_changed' | 'workspace_changed') =>
    preparedRemoteMergeDriftFailure(context, code, changedFiles);
  const guard = createGitSyncGuard({ repo, gitRunner });
  // A new branch at the same commit has the same content, but is not the one to move.
  const hasMoved = async () =>
    (await hasDrifted(guard, baseline)) ||
    (await currentWorktreeBranch(repo.root, { gitRunner })) !== repo.branch;
  try {
    const { locale } = translate;
    await assertNoGitOperationInProgress({ repo, locale }, gitRunner, operationPathExists);
    const reference = ['rev-parse', '--verify', remote.remoteRef];
    const { stdout } = await runStep({ repo }, 'confirm remote version', gitRunner, reference);
    if (parseGitOid(stdout, 'remote commit') !== remote.remoteCommit) {
      return drifted('remote_changed');
    }
    if (await hasMoved()) return drifted('workspace_changed');
    if (preparation.kind === 'dirty') {
      return await applyPreparedDirtyRemoteMerge({ ...context, preparation, hasMoved, now });
    }
    const commit = remote.remoteCommit;
    const merge = { repoRoot: repo.root, commit, gitRunner, commandRunner };
    const result = await fastForward(merge);
    return result.ok
      ? successfulRemoteMerge(remote, 'fast_forward')
      : interruptedRemoteMerge(context, result.error, {
          defaultStep: 'fast-forward',
          isRolledBack: result.undone,
        });
  } catch (error) {
    return interruptedRemoteMerge(context, error, { defaultStep: 'apply prepared remote merge' });
  } finally {
    await preparation.cleanup();
  }
}

/** Both phases at once. */
export async function mergeRemoteChanges(
  options: RemotePreparationOptions,
): Promise<RemoteMergeResult> {
  const preparationStore = createRemoteMergePreparationStore();
  try {
    const result = await prepareRemoteChanges({ ...options, preparationStore });
    if (!result.ok || !result.prepared) return result;
    const { preparationToken } = result;
    return await applyPreparedRemoteChanges({ ...options, preparationStore, preparationToken });
  } finally {
    await preparationStore.dispose();
  }
}

export async function cancelPreparedRemoteChanges({
  preparationToken = '',
  preparationStore,
}: {
  readonly preparationToken?: string;
  readonly preparationStore: RemoteMergePreparationStore;
}): Promise<boolean> {
  return preparationStore.cancel(preparationToken);
}
