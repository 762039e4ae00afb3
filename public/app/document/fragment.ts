import { idMeantByFragment } from '../../heading-fragment.js';
import { elements } from '../core/elements.js';
import { layOutThrough, readWholeDocument } from './gradual-layout.js';

const { documentContent } = elements;

function idOf(fragment: string): string {
  const id = fragment.slice(1);
  try {
    return decodeURIComponent(id);
  } catch {
    return id;
  }
}

function elementWithId(id: string): Element | null {
  return id === '' ? null : documentContent.querySelector(`[id="${CSS.escape(id)}"]`);
}

function elementMeantBy(fragment: string): Element | null {
  const ids = [...documentContent.querySelectorAll('[id]')].map((element) => element.id);
  return elementWithId(idMeantByFragment(fragment, ids));
}

export function elementOfFragment(fragment: string): Element | null {
  if (fragment.length <= 1) return null;
  readWholeDocument();
  // Ids are the document's own: they may begin with a digit, or equal one of the page around it.
  return elementWithId(idOf(fragment)) ?? elementMeantBy(idOf(fragment));
}

/** Scrolls to the element of the document that a fragment names; answers whether it has one. */
export function showFragment(fragment: string): boolean {
  const target = elementOfFragment(fragment);
  if (!target) return false;
  layOutThrough(target);
  target.scrollIntoView({ block: 'start' });
  return true;
}
