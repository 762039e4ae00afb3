import { idMeantByFragment } from '../../heading-fragment.js';
import { elements } from '../core/elements.js';
import { readWholeDocument } from './gradual-layout.js';
import { lineOf } from './source-places.js';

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

/** The source line of what a fragment names; null when the document has no such thing. */
export function lineOfFragment(fragment: string): number | null {
  const element = elementOfFragment(fragment);
  return element && lineOf(element);
}
