import type { GitSyncDrift, MovedFile, NewBranch } from '../../../../src/types/git.js';
import type { BranchStatePayload } from '../../../../src/types/repository.js';
import type { RemoteOperation } from '../../../git-sync-ui.js';
import type { RemoteAnswer } from '../../../remote-record.js';
import { keepFocus } from '../../core/focus.js';
import { remoteSyncScope } from '../../core/remote-sync.js';
import { apiUrl, type RefusalBody, refusalText } from '../../core/requests.js';
import { t } from '../../core/start-values.js';
import { state } from '../../core/state.js';
import { renderGitChangeToolbar } from '../../git/change-toolbar.js';
import type { GitFailure } from '../../git/failure-panel.js';
import { followMovedFiles } from '../files/follow-rename.js';
import { applyBranchProtectionPayload } from '../protect-branch.js';

export interface WorkflowFailure extends GitFailure, Omit<RemoteAnswer, 'error' | 'ok'> {
  readonly ok: false;
  readonly error: string;
  readonly code?: string;
  readonly driftKind?: GitSyncDrift;
  readonly retryCount?: number;
  readonly retryable?: boolean;
  readonly newBranch?: NewBranch;
  readonly movedFiles?: readonly MovedFile[];
}

type WorkflowAnswer<Success> = (Success | WorkflowFailure) &
  Partial<BranchStatePayload> &
  RefusalBody &
  Pick<WorkflowFailure, 'movedFiles'>;

/** Reads how a workflow ended, whatever its status. What cannot be read has failed. */
export async function readWorkflow<Success extends { readonly ok: true }>(
  response: Response,
  unreadableError = t('error.syncInvalidResponse'),
): Promise<Success | WorkflowFailure> {
  const answer: WorkflowAnswer<Success> = await response
    .json()
    .catch(() => ({ ok: false, error: unreadableError }));
  const { branch, branchCreated = false, movedFiles = [] } = answer;
  if (branch) await applyBranchProtectionPayload({ branch, branchCreated });
  await followMovedFiles(movedFiles);
  // A request that the server refused has no record, only an error.
  if (response.ok && answer.ok) return answer;
  return { ...answer, ok: false, error: refusalText(answer, t('error.sync')) };
}

/** Rejects with a sentence for people when the server cannot be reached. */
export async function postWorkflow<Success extends { readonly ok: true }>(
  pathname: string,
  body: object,
): Promise<Success | WorkflowFailure> {
  const response = await fetch(apiUrl(pathname, { locale: state.locale }), {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  }).catch((cause: unknown) => {
    throw new Error(t('error.noServer'), { cause });
  });
  return readWorkflow<Success>(response);
}

/**
 * Runs the one Git operation of the page; whoever starts one has seen that none runs. `isCurrent` is
 * asked after every wait: what belongs to another worktree by then is dropped.
 */
export async function runGitOperation<Result>(
  operation: Exclude<RemoteOperation, ''>,
  steps: (isCurrent: () => boolean) => Promise<Result>,
): Promise<Result> {
  const scope = remoteSyncScope();
  return keepFocus(async () => {
    state.remoteSyncOperation = operation;
    renderGitChangeToolbar();
    try {
      return await steps(() => scope === remoteSyncScope());
    } finally {
      state.remoteSyncOperation = '';
      renderGitChangeToolbar();
    }
  });
}
