import { elements } from '../core/elements.js';
import { hideDocumentOutline } from './outline.js';

export function showNoDocumentSurface(): void {
  elements.documentWorkspace.classList.add('is-empty');
  elements.documentEmptyState.hidden = false;
  hideDocumentOutline();
  elements.documentContent.replaceChildren();
  elements.documentContent.scrollTop = 0;
  elements.sourceSplitter.hidden = true;
  elements.sourceEditorPane.hidden = true;
}

export function hideNoDocumentSurface(): void {
  elements.documentWorkspace.classList.remove('is-empty');
  elements.documentEmptyState.hidden = true;
}
