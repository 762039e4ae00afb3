import type { MovedFile } from '../../../src/types/git.js';
import { syncLabelForState } from '../../source-sync.js';
import { canEditCurrentDocument } from '../core/edit-right.js';
import { elements } from '../core/elements.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';

const { sourceSyncStatus, unsavedTextNotice, unsavedTextMessage } = elements;

/** What the bar above the document says; nothing as long as the disk holds the text. */
function noticeMessage(isGone: boolean, newPlace: MovedFile | null): string {
  if (newPlace) return t('unsaved.moved', { from: newPlace.from, to: newPlace.to });
  if (isGone) return t('unsaved.gone', { path: state.goneFile });
  const { problem } = state.unsavedText ?? {};
  return problem ? t(`unsaved.${problem.kind}`, { message: problem.message }) : '';
}

/** Saving needs no words as long as it works; what is not on disk is told until it is. */
export function updateSourceSyncStatus(): void {
  const problem = state.unsavedText?.problem ?? null;
  sourceSyncStatus.textContent = problem ? syncLabelForState('error', state.locale) : '';
  sourceSyncStatus.hidden = problem === null;
  if (problem) sourceSyncStatus.dataset['state'] = 'error';
  else delete sourceSyncStatus.dataset['state'];

  const isGone = state.goneFile === state.currentDocument?.path && canEditCurrentDocument();
  const newPlace = isGone && state.movedFile?.from === state.goneFile ? state.movedFile : null;
  const message = noticeMessage(isGone, newPlace);
  if (unsavedTextMessage.textContent !== message) unsavedTextMessage.textContent = message;
  unsavedTextNotice.hidden = message === '';
  elements.unsavedTextCompare.hidden = isGone || !problem || problem.kind === 'failed';
  elements.unsavedTextGoOn.hidden = !newPlace;
  elements.unsavedTextBringBack.hidden = !isGone;
}
