import { syncLabelForState } from '../../source-sync.js';
import { elements } from '../core/elements.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';

const { sourceSyncStatus, unsavedTextNotice, unsavedTextMessage, unsavedTextCompare } = elements;

/** Saving needs no words as long as it works; what is not on disk is told until it is. */
export function updateSourceSyncStatus(): void {
  const problem = state.unsavedText?.problem ?? null;
  sourceSyncStatus.textContent = problem ? syncLabelForState('error', state.locale) : '';
  sourceSyncStatus.hidden = problem === null;
  if (problem) sourceSyncStatus.dataset['state'] = 'error';
  else delete sourceSyncStatus.dataset['state'];

  const message = problem ? t(`unsaved.${problem.kind}`, { message: problem.message }) : '';
  if (unsavedTextMessage.textContent !== message) unsavedTextMessage.textContent = message;
  unsavedTextNotice.hidden = problem === null;
  unsavedTextCompare.hidden = problem?.kind !== 'changed';
}
