import { recordEdit } from '../../core/unsaved-text.js';
import { refreshDocumentSearch } from '../../document/find.js';
import { postponeRemoteMergeForEdit } from '../publishing/automatic-merge.js';
import { scheduleSave } from './save.js';

/** What every change of the text brings about. */
export function scheduleSourceSync(text: string): void {
  recordEdit(text);
  postponeRemoteMergeForEdit();
  refreshDocumentSearch();
  scheduleSave();
}
