// A pressed button rests while its work runs, and the browser takes the focus from it.

/** Gets the focus when the work is done. */
let resting: Element | null = null;

/** Where the keyboard is, or would be without the work that runs. */
export function focusedElement(): Element | null {
  const { activeElement, body } = document;
  // What was hidden keeps the focus until the browser draws again.
  return activeElement === body || !activeElement?.checkVisibility() ? resting : activeElement;
}

/**
 * What has taken an element's place: the tree is drawn anew also behind the menus of its rows, and a
 * table cell that is left is selected in the editor.
 */
function successorOf(element: HTMLElement): HTMLElement | null {
  if (element.isConnected) return element;
  if (element.matches('.cm-live-table-cell-editor')) return document.querySelector('.cm-content');
  const { treePath } = element.dataset;
  return treePath === undefined
    ? null
    : document.querySelector<HTMLElement>(`[data-tree-path="${CSS.escape(treePath)}"]`);
}

/** What takes no presses takes no keys either. The browser alone leaves them there until it draws again. */
export function setInert(region: HTMLElement, isInert: boolean): void {
  region.inert = isInert;
  const { activeElement } = document;
  if (!isInert || !region.contains(activeElement)) return;
  if (activeElement instanceof HTMLElement) activeElement.blur();
}

/** For what gives back the focus that it took. */
export function giveFocusBack(element: Element | null): void {
  if (element instanceof HTMLElement) successorOf(element)?.focus({ preventScroll: true });
}

export function giveFocus(element: Element | null): void {
  resting = element;
  giveFocusBack(element);
}

export async function keepFocus<Result>(work: () => Promise<Result>): Promise<Result> {
  resting = focusedElement();
  try {
    return await work();
  } finally {
    if (focusedElement() === resting) giveFocus(resting);
  }
}
