import { postponeRemoteMergeForEdit } from '../publishing/automatic-merge.js';
import { scheduleSave } from './save.js';
import { takeOverText } from './take-over-text.js';

/** What every change of the text brings about. */
export function scheduleSourceSync(text: string): void {
  takeOverText(text);
  postponeRemoteMergeForEdit();
  scheduleSave();
}
