import type { Locale } from '../../../../public/i18n.js';
import type { GitSyncDrift, MovedFile } from '../../../types/git.js';
import { readCheckout } from '../git-branch.js';
import type { GitCommandRunner, GitRunner } from '../git-command.js';
import { refusal } from '../git-step.js';
import type { GitSyncGuard } from './git-sync-guard.js';
import { gitSyncTranslator } from './git-sync-messages.js';
import type { GitSyncRepository } from './git-sync-result.js';
import { checkoutChanged, type PublicationContext } from './publication-target.js';

/** A publication under way. The fields that change are what a failure reports of its progress. */
export interface PublicationRun extends PublicationContext {
  readonly repo: GitSyncRepository;
  readonly locale: Locale;
  readonly gitRunner: GitRunner;
  readonly commandRunner: GitCommandRunner;
  driftKind: GitSyncDrift;
  movedFiles: readonly MovedFile[];
}

/** The same with a commit of its own. */
export interface SyncRun extends PublicationRun {
  readonly note: string;
  readonly allChanges: boolean;
  readonly guard: GitSyncGuard;
  files: readonly string[];
  retryCount: number;
}

/** Stops when someone committed or switched the branch since the sync saw this head. */
export async function assertHeadUnmoved(run: PublicationRun, head: string): Promise<void> {
  const { commit, branch } = await readCheckout(run.repo, run.gitRunner);
  if (commit !== head || branch !== run.repo.branch) throw headChanged(run, branch);
}

/** The commit that the sync just made; stops when another one followed, which nobody selected. */
export async function ownCommit(run: SyncRun, previousHead: string): Promise<string> {
  const { commit, parents, branch } = await readCheckout(run.repo, run.gitRunner);
  if (parents.join() !== previousHead || branch !== run.repo.branch) {
    throw headChanged(run, branch);
  }
  return commit;
}

/** What was saved after the commit is not in it; the next sync publishes both. */
export function savedMeanwhile(run: PublicationRun): unknown {
  run.driftKind = 'post_commit_changed';
  return refusal('workspace changed', gitSyncTranslator(run)('error.postCommitChanged'));
}

export function headChanged(run: PublicationRun, checkedOut: string): unknown {
  run.driftKind = 'head_changed';
  return checkoutChanged(run.repo.branch, checkedOut, run);
}
