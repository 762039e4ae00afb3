// A pressed button rests while its work runs, and the browser takes the focus from it.
import { elements } from './elements.js';
import { state } from './state.js';

/** Gets the focus when the work is done. */
let resting: Element | null = null;

/** Where the keyboard is; null where nobody has it. */
export function focusedElement(): Element | null {
  const { activeElement, body } = document;
  // What was hidden keeps the focus until the browser draws again.
  return activeElement === body || !activeElement?.checkVisibility() ? null : activeElement;
}

/** Where the keyboard would be without the work that runs. */
export const focusedOrResting = (): Element | null => focusedElement() ?? resting;

/**
 * What has taken an element's place: the tree is drawn anew also behind the menus of its rows, and a
 * table cell that is left is selected in the editor.
 */
function successorOf(element: HTMLElement): HTMLElement | null {
  // While a merge has the document, the keys for its text wait.
  if (element.matches('.cm-content') && elements.sourceEditorPane.inert) return elements.earlyKeys;
  if (element.isConnected) return element;
  if (element.matches('.cm-live-table-cell-editor')) return document.querySelector('.cm-content');
  const { treePath } = element.dataset;
  return treePath === undefined
    ? null
    : document.querySelector<HTMLElement>(`[data-tree-path="${CSS.escape(treePath)}"]`);
}

export function mayHaveFocus(element: Element): boolean {
  return element instanceof HTMLElement && successorOf(element)?.checkVisibility() === true;
}

/** What takes no presses takes no keys either. The browser alone leaves them there until it draws again. */
export function setInert(region: HTMLElement, isInert: boolean): void {
  region.inert = isInert;
  const { activeElement } = document;
  if (!isInert || !region.contains(activeElement)) return;
  if (activeElement instanceof HTMLElement) activeElement.blur();
}

/** What rests gets it when its work is done. */
export function giveFocus(element: Element | null): void {
  resting = element;
  const successor = element instanceof HTMLElement ? successorOf(element) : null;
  // The browser alone puts the cursor where the text begins, and the next key may come at once.
  if (successor?.matches('.cm-content')) state.sourceEditor?.focus();
  else successor?.focus({ preventScroll: true });
}

export async function keepFocus<Result>(work: () => Promise<Result>): Promise<Result> {
  resting = focusedOrResting();
  try {
    return await work();
  } finally {
    if (focusedOrResting() === resting) giveFocus(resting);
  }
}
