import { handleSourceEditorFocusChange } from '../actions/publishing/automatic-merge.js';
import { clearLineSelection, selectSourceRange } from '../actions/select-lines.js';
import { scheduleSourceSync } from '../actions/writing/edit-document.js';
import { pasteImageAsset, pasteTextLink } from '../actions/writing/paste.js';
import { handleSourceEditorScroll } from '../actions/writing/scroll-sync.js';
import type { EditorCallbacks } from '../editing/editor-host.js';

export const editorCallbacks: EditorCallbacks = {
  onChange: scheduleSourceSync,
  onFocusChange: handleSourceEditorFocusChange,
  onLineSelect: (line, event) => selectSourceRange(line, line, event),
  onBlankClick: clearLineSelection,
  onScroll: handleSourceEditorScroll,
  onPasteImage: pasteImageAsset,
  onPasteText: pasteTextLink,
};
