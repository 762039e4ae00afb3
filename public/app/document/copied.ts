// What is copied is for others, as paper is. Browsers put the page's own looks beside its words.
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import { leadLinksBack, leadLinksOutside } from './links-outside.js';

const { documentContent } = elements;

const deletedTextAround = (node: Node) =>
  node.parentElement?.closest('[data-document-deleted-preview]');

/** Whether nothing else is selected. Three clicks reach to the beginning of what follows. */
function isOfDeletedText({ startContainer, endContainer, endOffset }: Range): boolean {
  const deleted = deletedTextAround(startContainer);
  const isNear = [deleted, deleted?.nextElementSibling].some((part) =>
    part?.contains(endContainer),
  );
  return isNear && (endOffset === 0 || Boolean(deletedTextAround(endContainer)));
}

/** In light colours, and without what only tells of changes. It is over before the page is drawn again. */
export function copyAsOnPaper({ defaultPrevented }: Event): void {
  const selection = document.getSelection();
  // The editor copies its text itself, and that of a field has no looks.
  if (defaultPrevented || !selection || selection.isCollapsed) return;
  const { dataset } = document.documentElement;
  dataset['theme'] = 'light';
  // Whoever selects deleted text alone wants it back.
  documentContent.classList.toggle('is-copied', !isOfDeletedText(selection.getRangeAt(0)));
  leadLinksOutside();
  requestAnimationFrame(() => {
    leadLinksBack();
    dataset['theme'] = state.theme;
    documentContent.classList.remove('is-copied');
  });
}
