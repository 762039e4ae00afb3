import { elements } from '../core/elements.js';
import { closeDocumentSearch, moveDocumentSearch, openDocumentSearch } from '../document/find.js';

/** In place of the browser's own search, which finds the sidebar too and not what an editor hides. */
export function handleFindShortcut(event: KeyboardEvent): void {
  const { key, metaKey, ctrlKey, shiftKey, altKey, isComposing, target } = event;
  if (key.toLowerCase() !== 'f' || metaKey === ctrlKey || shiftKey || altKey || isComposing) return;
  if (target instanceof Node && elements.appDialog.contains(target)) return;
  event.preventDefault();
  event.stopPropagation();
  openDocumentSearch();
}

export function handleDocumentSearchKeydown(event: KeyboardEvent): void {
  if (event.isComposing) return;
  if (event.key === 'Escape') closeDocumentSearch();
  else if (event.key === 'Enter') moveDocumentSearch(event.shiftKey ? -1 : 1);
  else return;
  event.preventDefault();
  event.stopPropagation();
}
