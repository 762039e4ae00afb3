import type {
  AppliedRemoteMerge,
  RemoteMergeFailure,
  RemoteMergeResult,
} from '../../../types/git.js';
import type { RepositoryInfo } from '../../../types/repository.js';
import { currentWorktreeBranch } from '../../repository/git-worktrees.js';
import { queueGitOperation } from '../../write-queue.js';
import { type GitCommandRunner, type GitRunner, runGitCommand } from '../git-command.js';
import { parseGitOid } from '../git-immutable-snapshot.js';
import { runStep } from '../git-step.js';
import { ChangedMeanwhileError } from '../move/changed-meanwhile.js';
import { fastForward } from '../move/fast-forward.js';
import { assertNoGitOperationInProgress } from '../sync/git-preflight.js';
import { createGitSyncGuard, hasDrifted } from '../sync/git-sync-guard.js';
import { applyPreparedDirtyRemoteMerge } from './git-remote-dirty-merge.js';
import { remoteSyncTranslator } from './git-remote-messages.js';
import {
  createRemoteMergePreparationStore,
  type RemoteMergePreparation,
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
  type RemoteMergeContext,
  remoteMergeFailure,
  successfulRemoteMerge,
} from './git-remote-results.js';

interface ApplyContext extends RemoteMergeContext {
  readonly repo: RepositoryInfo;
  readonly gitRunner: GitRunner;
  readonly commandRunner: GitCommandRunner;
  readonly now: () => Date;
}

async function applyPreparation(
  context: ApplyContext,
  preparation: RemoteMergePreparation,
): Promise<AppliedRemoteMerge | RemoteMergeFailure> {
  const { repo, remote, gitRunner, commandRunner } = context;
  const { baseline, changedFiles } = preparation;
  const guard = createGitSyncGuard({ repo, gitRunner });
  // A new branch at the same commit has the same content, but is not the one to move.
  const hasMoved = async () =>
    (await hasDrifted(guard, baseline)) ||
    (await currentWorktreeBranch(repo.root, { gitRunner })) !== repo.branch;

  const reference = ['rev-parse', '--verify', remote.remoteRef];
  const { stdout } = await runStep({ repo }, 'confirm remote version', gitRunner, reference);
  if (parseGitOid(stdout, 'remote commit') !== remote.remoteCommit) {
    return preparedRemoteMergeDriftFailure(context, 'remote_changed', changedFiles);
  }
  if (await hasMoved()) {
    return preparedRemoteMergeDriftFailure(context, 'workspace_changed', changedFiles);
  }
  if (preparation.kind === 'dirty') {
    return applyPreparedDirtyRemoteMerge({ ...context, preparation });
  }
  const commit = remote.remoteCommit;
  const result = await fastForward({ repoRoot: repo.root, commit, gitRunner, commandRunner });
  if (result.ok) return successfulRemoteMerge(remote, 'fast_forward', result.movedFiles);
  if (result.undone && result.error instanceof ChangedMeanwhileError) {
    return preparedRemoteMergeDriftFailure(context, 'workspace_changed', changedFiles);
  }
  const details = { defaultStep: 'fast-forward', isRolledBack: result.undone } as const;
  return interruptedRemoteMerge(context, result.error, details);
}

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
    const error = translate('error.preparationExpired');
    return remoteMergeFailure(
      { repo, translate, remote },
      { code: 'preparation_expired', step: 'load prepared remote merge', error },
    );
  }

  const context = { repo, translate, remote: preparation.remote, gitRunner, commandRunner, now };
  try {
    const { locale } = translate;
    await assertNoGitOperationInProgress({ repo, locale }, gitRunner, operationPathExists);
    // A sync beside the merge would commit half of it.
    return await queueGitOperation(repo.root, () => applyPreparation(context, preparation));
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
