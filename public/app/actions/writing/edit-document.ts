import { state } from '../../core/state.js';
import { recordEdit } from '../../core/unsaved-text.js';
import { refreshDocumentSearch } from '../../document/find.js';
import { moveSelectedLines } from '../../document/line-selection.js';
import { followLiveToolbar } from '../../editing/live-toolbar.js';
import { postponeRemoteMergeForEdit } from '../publishing/automatic-merge.js';
import { updateLineSelectionUi } from '../select-lines.js';
import { scheduleSave } from './save.js';

/** What every change of the text brings about. */
export function scheduleSourceSync(text: string): void {
  const before = state.currentDocument;
  recordEdit(text);
  postponeRemoteMergeForEdit();
  const after = state.currentDocument;
  if (before && after) {
    if (moveSelectedLines(before, after)) updateLineSelectionUi();
    followLiveToolbar(before, after);
  }
  refreshDocumentSearch();
  scheduleSave();
}
