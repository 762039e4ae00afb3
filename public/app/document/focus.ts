import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import { isEditingModeName } from './view-mode.js';

/** Lets the keys scroll the rendered document; a ring around all of it would only disturb. */
export function focusPreviewDocumentContent(): void {
  elements.documentContent.focus({ preventScroll: true, focusVisible: false });
}

/** Puts the keyboard where the document is read. */
export function focusActiveDocumentSurface(): void {
  if (isEditingModeName(state.mode) && state.sourceEditor) state.sourceEditor.focus();
  else focusPreviewDocumentContent();
}

/**
 * Whether somebody writes in another field than the one that had the focus when a wait began. Their
 * next letters must not go into the document.
 */
export function isWritingElsewhere(focusBefore: Element | null): boolean {
  const { activeElement } = document;
  return activeElement !== focusBefore && activeElement?.matches('input, textarea') === true;
}
