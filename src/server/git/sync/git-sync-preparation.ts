import type { RepositoryChange } from '../../../types/git.js';
import { queueGitOperation } from '../../write-queue.js';
import { pathsToLeaveOut } from '../git-add-all.js';
import { compareWithRemote, remoteBranchRef } from '../git-branch.js';
import { pathsWithOrigins } from '../git-selection.js';
import { failedAt, refusal, runnerAt, stepOf } from '../git-step.js';
import { fastForward } from '../move/fast-forward.js';
import {
  assertPublishable,
  fetchPublicationTarget,
  fetchRemoteBranch,
  readRemotePosition,
  type RemotePosition,
} from './git-publication.js';
import { syncStateDriftKind, type WorktreeCapture } from './git-sync-guard.js';
import { gitSyncTranslator } from './git-sync-messages.js';
import type { SyncRun } from './git-sync-run.js';
import { takeIgnoredOut } from './ignored-since.js';
import { countWaitingCommits } from './waiting-commits.js';

/** What a sync knows of the worktree and its remote before it commits. */
export interface SyncPreparation {
  readonly worktree: WorktreeCapture;
  /** What a commit of everything does not take along. */
  readonly leftOut: readonly string[];
  /** Null while the origin has no such branch. */
  readonly remote: RemotePosition | null;
}

export function unselectedChanges(
  run: SyncRun,
  changes: readonly RepositoryChange[],
): readonly RepositoryChange[] {
  const selected = new Set(run.files);
  return changes.filter(({ path }) => !selected.has(path));
}

async function assertSelectionChanged(
  run: SyncRun,
  changes: readonly RepositoryChange[],
): Promise<void> {
  const translate = gitSyncTranslator(run);
  // Another branch of the remote may have what this one lacks.
  const countAhead = async () =>
    (await compareWithRemote(run.repo, run.gitRunner).catch(() => null))?.ahead ??
    (await countWaitingCommits(run));
  if (run.files.length === 0 && (await countAhead()) === 0) {
    throw refusal('validate', translate('error.noLocalChanges'));
  }
  const changed = new Set(changes.map(({ path }) => path));
  const selected = run.files.filter((file) => changed.has(file));
  // The old path of a rename may be named along with the new one, but not alone.
  const known = new Set(pathsWithOrigins(selected, changes));
  const unchanged = run.files.filter((file) => !known.has(file));
  if (unchanged.length > 0) {
    const files = unchanged.join(', ');
    throw refusal('validate', translate('error.selectedFilesUnchanged', { files }));
  }
}

/** Commits are put on top of the remote's only with nothing left beside them. */
function assertReplayable(
  run: SyncRun,
  changes: readonly RepositoryChange[],
  remote: RemotePosition | null,
): void {
  const translate = gitSyncTranslator(run);
  assertPublishable(remote, 'error.divergedSync', run);
  if (!remote || remote.behind === 0) return;
  const unselected = unselectedChanges(run, changes);
  if (unselected.length === 0) return;
  const lines = [
    translate('error.remoteChangedWithUnselected'),
    translate('error.selectAllChanges'),
    ...unselected.map(({ path }) => `- ${path}`),
  ];
  throw refusal('validate', lines.join('\n'));
}

export async function captureSelection(run: SyncRun): Promise<WorktreeCapture> {
  try {
    return await run.guard.capture({ files: run.allChanges ? [] : run.files });
  } catch (error) {
    throw stepOf(error) === '' ? failedAt('status', error) : error;
  }
}

/** Lets a branch without commits begin with those of others; answers whether there are any. */
async function beginWithRemote(run: SyncRun): Promise<boolean> {
  if (!(await fetchRemoteBranch(run, run.gitRunner))) return false;
  const { repo, gitRunner } = run;
  const begin = { repoRoot: repo.root, commit: remoteBranchRef(repo.branch), gitRunner };
  const result = await queueGitOperation(repo.root, () => fastForward(begin));
  if (!result.ok) throw failedAt('fast-forward', result.error);
  return true;
}

/** Looks again, once, when the worktree moved while the remote was asked. */
export async function prepareSync(
  run: SyncRun,
  firstLook: Promise<WorktreeCapture>,
): Promise<SyncPreparation> {
  for (let look = firstLook; ; look = captureSelection(run)) {
    const worktree = await look;
    if (worktree.head === '' && (await beginWithRemote(run))) continue;
    const { changes } = worktree;
    if (run.allChanges) run.files = [...new Set(changes.map(({ path }) => path))];
    await assertSelectionChanged(run, changes);

    // Also without an upstream: a colleague may have published a branch of this name.
    const hasRemote = await fetchPublicationTarget(run, run.gitRunner);
    // The longest first: each process takes a while to start.
    const [current, remote, leftOut] = await Promise.all([
      captureSelection(run),
      hasRemote ? readRemotePosition(run, run.gitRunner) : null,
      pathsToLeaveOut(run.repo.root, runnerAt('status', run.gitRunner)),
    ]);
    assertReplayable(run, changes, remote);
    const ignored = remote?.ahead === 0 ? [] : await takeIgnoredOut(run, current);
    if (ignored.length > 0) {
      // They are changes now, like deleted files.
      run.files = [...run.files, ...ignored];
      continue;
    }
    const drift = syncStateDriftKind(worktree, current);
    if (drift !== 'none') run.driftKind = drift;
    // Who writes on is not kept waiting: their files are committed as they are then, and no others.
    const isWriting = drift === 'content_changed' && run.retryCount > 0;
    if (drift === 'none' || isWriting) return { worktree, remote, leftOut };
    if (run.retryCount > 0) {
      const translate = gitSyncTranslator(run);
      throw refusal('workspace changed', translate('error.workspaceStillChanging'));
    }
    run.retryCount += 1;
  }
}
