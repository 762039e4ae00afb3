// A pressed button rests while its work runs, and the browser takes the focus from it.

/** Gets the focus when the work is done. */
let resting: Element | null = null;

/** Where the keyboard is, or would be without the work that runs. */
export function focusedElement(): Element | null {
  const { activeElement, body } = document;
  // What was hidden keeps the focus until the browser draws again.
  return activeElement === body || !activeElement?.checkVisibility() ? resting : activeElement;
}

export function giveFocus(element: Element | null): void {
  resting = element;
  if (element instanceof HTMLElement) element.focus({ preventScroll: true });
}

export async function keepFocus<Result>(work: () => Promise<Result>): Promise<Result> {
  resting = focusedElement();
  try {
    return await work();
  } finally {
    if (focusedElement() === resting) giveFocus(resting);
  }
}
