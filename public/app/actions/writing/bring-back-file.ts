import { withLineFeeds } from '../../../document-changes.js';
import { state } from '../../core/state.js';
import { bringFileBack, recordEdit } from '../../core/unsaved-text.js';
import { focusActiveDocumentSurface } from '../../document/focus.js';
import { commitOpenCell } from '../../editing/editor-host.js';
import { markDocumentGone } from '../follow-document.js';
import { syncSourceToDisk } from './save.js';

/** The file of the shown document has gone: its text is written anew, under the same name. */
export async function bringBackShownFile(): Promise<void> {
  commitOpenCell();
  const { currentDocument } = state;
  if (currentDocument?.kind !== 'markdown') return;
  // What was saved before is nowhere else either.
  recordEdit(withLineFeeds(currentDocument.source ?? ''));
  bringFileBack();
  // The button that was pressed goes with the bar, and the next keys are for the text.
  focusActiveDocumentSurface();
  if (await syncSourceToDisk()) markDocumentGone(false);
}
