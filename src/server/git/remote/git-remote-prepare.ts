import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type {
  NoRemoteMerge,
  PreparedRemoteMerge,
  RemoteMergeFailure,
  RepositoryChange,
} from '../../../types/git.js';
import { discardFolder } from '../../when-free.js';
import { type GitCommandRunner, type GitRunner, runGitCommand } from '../git-command.js';
import {
  createImmutableGitSnapshot,
  rebaseImmutableGitSnapshot,
} from '../git-immutable-snapshot.js';
import { readRepositoryChanges } from '../git-status.js';
import { runnerAt } from '../git-step.js';
import { assertNoGitOperationInProgress, type PathTest } from '../sync/git-preflight.js';
import { readRemotePosition } from '../sync/git-publication.js';
import { createGitSyncGuard, hasDrifted } from '../sync/git-sync-guard.js';
import { remoteSyncTranslator } from './git-remote-messages.js';
import type {
  CleanRemoteMergePreparation,
  DirtyRemoteMergePreparation,
  RemoteMergePreparationStore,
} from './git-remote-preparations.js';
import {
  allMergedPaths,
  interruptedRemoteMerge,
  preparedRemoteMergeDriftFailure,
  preparedRemoteMergePayload,
  type RemoteMergeContext,
  remoteMergeFailure,
} from './git-remote-results.js';
import { inspectRemoteSync, type RemoteSyncOptions } from './git-remote-sync.js';

export interface RemoteMergeOptions extends RemoteSyncOptions {
  readonly snapshotCommandRunner?: GitCommandRunner | undefined;
  readonly operationPathExists?: PathTest | undefined;
}

export interface RemotePreparationOptions extends RemoteMergeOptions {
  readonly allowLocalChanges?: boolean;
  /** What the caller saw last: another HEAD or remote commit stops the merge. */
  readonly expectedHead?: string;
  readonly expectedRemoteCommit?: string;
}

interface PreparationContext extends RemoteMergeContext {
  readonly gitRunner: GitRunner;
  readonly commandRunner: GitCommandRunner;
}

async function preflightFailure(
  context: PreparationContext,
  expectedHead: string,
  expectedRemoteCommit: string,
): Promise<RemoteMergeFailure | null> {
  const { repo, translate, remote, gitRunner } = context;
  const files = remote.incomingFiles;
  if (expectedRemoteCommit !== '' && expectedRemoteCommit !== remote.remoteCommit) {
    return preparedRemoteMergeDriftFailure(context, 'remote_changed', files);
  }
  if (expectedHead !== '' && expectedHead !== remote.head) {
    return remoteMergeFailure(context, {
      code: 'workspace_changed',
      step: 'confirm workspace version',
      error: translate('error.workspaceChanged'),
      files,
    });
  }
  if (remote.state === 'diverged') {
    const position = await readRemotePosition({ repo }, gitRunner).catch(() => null);
    return remoteMergeFailure(context, {
      code: 'diverged',
      step: 'compare remote',
      error: translate('error.diverged', { branch: repo.branch }),
      files,
      help: position?.isPublishable
        ? 'help.diverged'
        : position?.isOutdated
          ? 'help.outdated'
          : 'help.outside',
      needsAgent: true,
    });
  }
  return null;
}

async function prepareCleanRemoteMerge(
  context: PreparationContext,
): Promise<CleanRemoteMergePreparation | RemoteMergeFailure> {
  const { repo, remote, gitRunner } = context;
  const guard = createGitSyncGuard({ repo, gitRunner });
  const baseline = await guard.capture();
  // What is new on a branch without commits stays as it is.
  const isClean = remote.head === '' || (await guard.isWorktreeClean());
  if (!isClean || baseline.head !== remote.head || (await hasDrifted(guard, baseline))) {
    return preparedRemoteMergeDriftFailure(context, 'workspace_changed', []);
  }
  return {
    kind: 'clean',
    repoId: repo.id,
    repoRoot: repo.root,
    branch: repo.branch,
    remote,
    baseline,
    changedFiles: [],
    cleanup: async () => {},
  };
}

/** Proves on copies that local and remote changes fit together, and writes down how. */
async function prepareDirtyRemoteMerge(
  context: PreparationContext,
  changes: readonly RepositoryChange[],
  folder: string,
): Promise<Omit<DirtyRemoteMergePreparation, 'cleanup'> | RemoteMergeFailure> {
  const { repo, remote, translate, gitRunner, commandRunner } = context;
  const repoRoot = repo.root;
  const changedFiles = changes.map((change) => change.path);
  const drifted = () => preparedRemoteMergeDriftFailure(context, 'workspace_changed', changedFiles);

  const guard = createGitSyncGuard({ repo, gitRunner });
  const baseline = await guard.capture();
  const indexPath = path.join(folder, 'snapshot.index');
  const snapshot = await createImmutableGitSnapshot({
    repoRoot,
    indexPath,
    changedFiles,
    commandRunner,
  });
  if (snapshot.baseCommit !== remote.head || (await hasDrifted(guard, baseline))) return drifted();

  const { snapshotCommit } = snapshot;
  const { remoteCommit } = remote;
  const replay = { repoRoot, snapshotCommit, remoteCommit, commandRunner };
  const rebased = await rebaseImmutableGitSnapshot(replay);
  if (!rebased.ok) {
    return remoteMergeFailure(context, {
      code: 'conflict',
      step: 'merge snapshots',
      error: translate('error.conflict'),
      files: allMergedPaths(remote, changedFiles),
      conflict: rebased,
      needsAgent: true,
    });
  }

  if (await hasDrifted(guard, baseline)) return drifted();
  return {
    kind: 'dirty',
    repoId: repo.id,
    repoRoot,
    branch: repo.branch,
    remote,
    baseline,
    changedFiles,
    changes,
    snapshot,
    rebased,
  };
}

async function storeDirtyRemoteMerge(
  context: PreparationContext,
  changes: readonly RepositoryChange[],
  store: RemoteMergePreparationStore,
): Promise<PreparedRemoteMerge | RemoteMergeFailure> {
  const folder = await mkdtemp(path.join(tmpdir(), 'tessen-remote-merge-'));
  const cleanup = () => discardFolder(folder);
  let token = '';
  try {
    const prepared = await prepareDirtyRemoteMerge(context, changes, folder);
    if (!('kind' in prepared)) return prepared;
    token = store.put({ ...prepared, cleanup });
    return preparedRemoteMergePayload(context.remote, token, 'preserve_local_changes', changes);
  } finally {
    if (token === '') await cleanup();
  }
}

/**
 * The first phase of a remote merge: refuses what cannot be merged safely and keeps the rest, ready
 * to apply, behind a token. Nothing in the worktree changes.
 */
export async function prepareRemoteChanges({
  repo,
  preparationStore,
  allowLocalChanges = false,
  expectedHead = '',
  expectedRemoteCommit = '',
  gitRunner = runGitCommand,
  snapshotCommandRunner: commandRunner = runGitCommand,
  operationPathExists,
  ...check
}: RemotePreparationOptions & {
  readonly preparationStore: RemoteMergePreparationStore;
}): Promise<NoRemoteMerge | PreparedRemoteMerge | RemoteMergeFailure> {
  const translate = remoteSyncTranslator(check);
  const { locale } = translate;
  const remote = await inspectRemoteSync({ ...check, repo, gitRunner });
  if (!remote.ok) {
    const { code, error } = remote;
    return remoteMergeFailure({ repo, translate, remote }, { code, step: 'check remote', error });
  }
  const context = { repo, translate, remote, gitRunner, commandRunner };
  const refusal = await preflightFailure(context, expectedHead, expectedRemoteCommit);
  if (refusal) return refusal;
  if (remote.behind === 0) return { ...remote, prepared: false, applied: false, mode: 'none' };

  try {
    await assertNoGitOperationInProgress({ repo, locale }, gitRunner, operationPathExists);
    const changes = await readRepositoryChanges(repo.root, runnerAt('status', gitRunner));
    if (changes.length === 0 || remote.head === '') {
      const prepared = await prepareCleanRemoteMerge(context);
      if (!('kind' in prepared)) return prepared;
      const token = preparationStore.put(prepared);
      return preparedRemoteMergePayload(remote, token, 'fast_forward');
    }
    if (!allowLocalChanges) {
      return remoteMergeFailure(context, {
        code: 'local_changes_require_confirmation',
        step: 'confirm local changes',
        error: translate('error.confirmLocalChanges'),
        files: changes.map((change) => change.path),
      });
    }
    return await storeDirtyRemoteMerge(context, changes, preparationStore);
  } catch (error) {
    return interruptedRemoteMerge(context, error, { defaultStep: 'prepare remote merge' });
  }
}
