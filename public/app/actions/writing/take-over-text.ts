import { state } from '../../core/state.js';
import { recordEdit } from '../../core/unsaved-text.js';
import { refreshDocumentSearch } from '../../document/find.js';
import { moveSelectedLines } from '../../document/line-selection.js';
import { followLiveToolbar } from '../../editing/live-toolbar.js';
import { updateLineSelectionUi } from '../select-lines.js';

/** The shown document has another text now, which is still to be saved. What points into it goes along. */
export function takeOverText(text: string): void {
  const before = state.currentDocument;
  recordEdit(text);
  const after = state.currentDocument;
  if (before && after) {
    if (moveSelectedLines(before, after)) updateLineSelectionUi();
    followLiveToolbar(before, after);
  }
  refreshDocumentSearch();
}
