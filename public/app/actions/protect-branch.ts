import type { BranchStatePayload } from '../../../src/types/repository.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { showCopyToast } from '../core/toast.js';
import { renderBranchStatus } from '../repository/status.js';
import { loadWorktrees } from './refresh-repository.js';

/** Every write tells its branch; the first one on a detached HEAD has made it. */
export async function applyBranchProtectionPayload({
  branch,
  branchCreated,
}: BranchStatePayload): Promise<void> {
  // A rebase or the like waits for the user, and goes back to its branch itself.
  if (branch === '') return;
  state.currentRepoBranch = branch;
  state.currentRepoDetached = false;
  if (state.currentDocument) {
    state.currentDocument = { ...state.currentDocument, branch, detached: false };
  }
  renderBranchStatus();
  if (!branchCreated) return;
  showCopyToast(t('branch.created', { branch }));
  await loadWorktrees();
}
