import { isDocumentAwaited } from '../core/current-document.js';
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import { isEditingModeName } from './view-mode.js';

/** Lets the keys scroll the rendered document; a ring around all of it would only disturb. */
export function focusPreviewDocumentContent(): void {
  elements.documentContent.focus({ preventScroll: true, focusVisible: false });
}

/** Puts the keyboard where the document is read that was asked for, or where it will be written. */
export function focusActiveDocumentSurface(): void {
  const { mode, sourceEditor, awaited } = state;
  const isResting = isDocumentAwaited() || elements.sourceEditorPane.inert;
  if (!isEditingModeName(mode) && awaited !== 'new document') focusPreviewDocumentContent();
  else if (sourceEditor && !isResting) sourceEditor.focus();
  else elements.earlyKeys.focus({ preventScroll: true });
}
