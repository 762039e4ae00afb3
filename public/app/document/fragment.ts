import { elements } from '../core/elements.js';
import { layOutThrough } from './gradual-layout.js';

const { documentContent } = elements;

function idOf(fragment: string): string {
  const id = fragment.slice(1);
  try {
    return decodeURIComponent(id);
  } catch {
    return id;
  }
}

/** Scrolls to the element of the document that a fragment names; answers whether it has one. */
export function showFragment(fragment: string): boolean {
  // Ids are the document's own: they may begin with a digit, or equal one of the page around it.
  const id = CSS.escape(idOf(fragment));
  const target = id === '' ? null : documentContent.querySelector(`[id="${id}"]`);
  if (!target) return false;
  layOutThrough(target);
  target.scrollIntoView({ block: 'start' });
  return true;
}

/** Whether the browser would look for a fragment in the page around the document. */
export function isFragmentOfPage(fragment: string): boolean {
  const element = document.getElementById(idOf(fragment));
  return element !== null && !documentContent.contains(element);
}
