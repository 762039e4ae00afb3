import { firstDocumentPath } from '../../file-tree-visibility.js';
import { elements } from '../core/elements.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { hideDocumentOutline } from './outline.js';

let kind: 'none' | 'empty' | '' = '';

/** Whether the page says that the repository has no documents yet. */
export function saysNoDocuments(): boolean {
  return kind === 'none';
}

export function showNoDocumentSurface(): void {
  elements.documentWorkspace.classList.add('is-empty');
  kind = firstDocumentPath(state.tree) === '' ? 'none' : 'empty';
  elements.documentEmptyTitle.textContent = t(`document.${kind}Title`);
  elements.documentEmptyDetail.textContent = t(`document.${kind}Detail`);
  elements.documentEmptyState.hidden = false;
  hideDocumentOutline();
  elements.documentContent.replaceChildren();
  elements.documentContent.scrollTop = 0;
  elements.sourceSplitter.hidden = true;
  elements.sourceEditorPane.hidden = true;
}

export function hideNoDocumentSurface(): void {
  kind = '';
  elements.documentWorkspace.classList.remove('is-empty');
  elements.documentEmptyState.hidden = true;
}
