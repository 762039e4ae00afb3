import { elements } from '../core/elements.js';

/** Puts the keyboard where the document is read. */
export function focusActiveDocumentSurface(): void {
  elements.documentContent.focus({ preventScroll: true });
}
