import type { Locale } from '../../../public/i18n.js';
import type { GitSyncDrift } from '../../types/git.js';
import type { GitRunner } from './git-command.js';
import { refusal } from './git-step.js';
import type { GitSyncGuard } from './git-sync-guard.js';
import { gitSyncTranslator } from './git-sync-messages.js';
import type { GitSyncRepository } from './git-sync-result.js';

/** One sync under way. The fields that change are what a failure reports of its progress. */
export interface SyncRun {
  readonly repo: GitSyncRepository;
  readonly locale: Locale;
  readonly note: string;
  readonly allChanges: boolean;
  readonly gitRunner: GitRunner;
  readonly guard: GitSyncGuard;
  files: readonly string[];
  retryCount: number;
  driftKind: GitSyncDrift;
}

/** The commit that the branch is at; stops when someone switched to another branch. */
export async function currentCommit(run: SyncRun): Promise<string> {
  const args = ['rev-parse', 'HEAD', '--symbolic-full-name', 'HEAD'];
  const { stdout } = await run.gitRunner(run.repo.root, args);
  const [commit = '', ref] = stdout.trim().split(/\s+/);
  if (ref !== `refs/heads/${run.repo.branch}`) throw headChanged(run);
  return commit;
}

export async function assertHeadUnmoved(run: SyncRun, head: string): Promise<void> {
  if ((await currentCommit(run)) !== head) throw headChanged(run);
}

export function headChanged(run: SyncRun): unknown {
  run.driftKind = 'head_changed';
  return refusal('head changed', gitSyncTranslator(run)('error.headChanged'));
}
