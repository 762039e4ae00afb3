import { state } from '../../core/state.js';
import { showCopyToast } from '../../core/toast.js';
import { bringFileBack } from '../../core/unsaved-text.js';
import { focusActiveDocumentSurface } from '../../document/focus.js';
import { commitOpenCell } from '../../editing/editor-host.js';
import { markDocumentGone } from '../follow-document.js';
import { syncSourceToDisk } from './save.js';

/** The file of the shown document has gone: its text is written anew, under the same name. */
export async function bringBackShownFile(): Promise<void> {
  commitOpenCell();
  bringFileBack();
  // The button that was pressed goes with the bar, and the next keys are for the text.
  focusActiveDocumentSurface();
  if (await syncSourceToDisk()) markDocumentGone(false);
  // A folder may stand there by now.
  else showCopyToast(state.unsavedText?.problem?.message ?? '');
}
