import { handleSourceEditorFocusChange } from '../actions/publishing/automatic-merge.js';
import { clearLineSelection, selectSourceRange } from '../actions/select-lines.js';
import { scheduleSourceSync } from '../actions/writing/edit-document.js';
import { selectLiveFrontmatterField } from '../actions/writing/edit-field.js';
import { selectImageBlock } from '../actions/writing/edit-image.js';
import { selectLiveLink } from '../actions/writing/edit-link.js';
import { pasteImageAsset, pasteTextLink } from '../actions/writing/paste.js';
import { handleSourceEditorScroll } from '../actions/writing/scroll-sync.js';
import { ensureSlashCommandAllowed, runSlashCommand } from '../actions/writing/slash-commands.js';
import type { EditorCallbacks } from '../editing/editor-host.js';
import { closeLiveToolbar } from '../editing/live-toolbar.js';

export const editorCallbacks: EditorCallbacks = {
  onChange: scheduleSourceSync,
  onFocusChange: handleSourceEditorFocusChange,
  onLineSelect: (line, event) => selectSourceRange(line, line, event),
  onBlankClick: clearLineSelection,
  onImageClick: ({ line, image }) => void selectImageBlock(line, image),
  onLinkClick: selectLiveLink,
  onFrontmatterClick: selectLiveFrontmatterField,
  onContextToolbarSelect: closeLiveToolbar,
  onScroll: handleSourceEditorScroll,
  onPasteImage: pasteImageAsset,
  onPasteText: pasteTextLink,
  onBeforeSlashCommand: ensureSlashCommandAllowed,
  onSlashCommand: runSlashCommand,
};
