import { shouldShowReadonlyModeStatus } from '../../file-capability.js';
import { canEditCurrentDocument, canEditCurrentRepo } from '../core/edit-right.js';
import { elements, modeButtons } from '../core/elements.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';

export function renderRepositoryHeader({
  id,
  name,
}: {
  readonly id: string;
  readonly name: string;
}): void {
  elements.repositoryTitle.textContent = (name || id || state.currentRepo || 'Corvane').trim();
}

/** Tells that the first edit will make a branch. */
export function renderBranchStatus(): void {
  elements.branchStatus.hidden = !state.currentRepoDetached;
  elements.branchStatus.textContent = state.currentRepoDetached ? t('branch.detachedHelp') : '';
}

export function applyEditCapability(): void {
  const hasDocument = state.currentDocument !== null;
  const canUseEditor = canEditCurrentRepo() && (!hasDocument || canEditCurrentDocument());
  for (const button of modeButtons) {
    if (button.dataset['mode'] !== 'preview') button.hidden = !canUseEditor;
  }
  elements.modeReadonlyStatus.hidden = !shouldShowReadonlyModeStatus({ hasDocument, canUseEditor });
}
