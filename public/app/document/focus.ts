import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import { isEditingModeName } from './view-mode.js';

/** Puts the keyboard where the document is read. */
export function focusActiveDocumentSurface(): void {
  if (isEditingModeName(state.mode) && state.sourceEditor) state.sourceEditor.focus();
  else elements.documentContent.focus({ preventScroll: true });
}
