import type { RepositoryChange } from '../../types/git.js';
import type { CommitCounts } from './git-branch.js';
import { compareWithFetchedRemote } from './git-publication.js';
import { pathsWithOrigins } from './git-selection.js';
import {
  GIT_STATUS_ARGUMENTS,
  innerRepositoriesFromPorcelain,
  repositoryChangesFromPorcelain,
} from './git-status.js';
import { refusal, runStep } from './git-step.js';
import { syncStateDriftKind, type WorktreeDrift } from './git-sync-guard.js';
import { gitSyncTranslator } from './git-sync-messages.js';
import type { SyncRun } from './git-sync-run.js';

/** What a sync knows of the worktree and its remote before it commits. */
export interface SyncPreparation {
  readonly changes: readonly RepositoryChange[];
  readonly innerRepositories: readonly string[];
  readonly head: string;
  /** Null while the origin has no such branch. */
  readonly remote: CommitCounts | null;
}

export function selectsEveryChange(run: SyncRun, changes: readonly RepositoryChange[]): boolean {
  const selected = new Set(run.files);
  return changes.every(({ path }) => selected.has(path));
}

function assertSelectionChanged(run: SyncRun, changes: readonly RepositoryChange[]): void {
  const translate = gitSyncTranslator(run);
  if (run.files.length === 0) throw refusal('validate', translate('error.noLocalChanges'));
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

function assertMergeable(
  run: SyncRun,
  changes: readonly RepositoryChange[],
  remote: CommitCounts | null,
): void {
  if (!remote || remote.behind === 0) return;
  const translate = gitSyncTranslator(run);
  if (remote.ahead > 0) throw refusal('compare remote', translate('error.divergedSync'));
  if (selectsEveryChange(run, changes)) return;
  const selected = new Set(run.files);
  const unselected = changes.filter(({ path }) => !selected.has(path));
  const lines = [
    translate('error.remoteChangedWithUnselected'),
    translate('error.selectAllChanges'),
    ...unselected.map(({ path }) => `- ${path}`),
  ];
  throw refusal('validate', lines.join('\n'));
}

async function prepareOnce(
  run: SyncRun,
): Promise<{ readonly drift: WorktreeDrift; readonly preparation: SyncPreparation }> {
  const status = (await runStep(run, 'status', run.gitRunner, GIT_STATUS_ARGUMENTS)).stdout;
  const changes = repositoryChangesFromPorcelain(status);
  if (run.allChanges) run.files = [...new Set(changes.map(({ path }) => path))];
  assertSelectionChanged(run, changes);

  // Thousands of paths would not fit on a command line; without any, Git looks at everything.
  const watched = selectsEveryChange(run, changes) ? {} : { changes, files: run.files };
  const baseline = await run.guard.capture(watched);
  const remote = await compareWithFetchedRemote(run, run.gitRunner);
  assertMergeable(run, changes, remote);
  const drift = syncStateDriftKind(baseline, await run.guard.capture(watched));
  const innerRepositories = innerRepositoriesFromPorcelain(status);
  return { drift, preparation: { changes, innerRepositories, head: baseline.head, remote } };
}

/** Looks again, once, when the worktree moved while the remote was asked. */
export async function prepareSync(run: SyncRun): Promise<SyncPreparation> {
  for (;;) {
    const { drift, preparation } = await prepareOnce(run);
    if (drift === 'none') return preparation;
    run.driftKind = drift;
    if (run.retryCount > 0) {
      const translate = gitSyncTranslator(run);
      throw refusal('workspace changed', translate('error.workspaceStillChanging'));
    }
    run.retryCount += 1;
  }
}
