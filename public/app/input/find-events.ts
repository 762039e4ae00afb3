import { isForInputMethod } from '../../input-method.js';
import { elements } from '../core/elements.js';
import { closeDocumentSearch, moveDocumentSearch } from '../document/find.js';

export function handleDocumentSearchKeydown(event: KeyboardEvent): void {
  if (isForInputMethod(event)) return;
  if (event.key === 'Escape') closeDocumentSearch();
  else if (event.key === 'Enter' && event.target === elements.documentSearchInput) {
    moveDocumentSearch(event.shiftKey ? -1 : 1);
  } else return;
  event.preventDefault();
  event.stopPropagation();
}
