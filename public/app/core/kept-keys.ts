// Whoever writes or reads keeps the keys, whatever they press or look into beside the text.
import { giveFocusBack } from './focus.js';
import { isPageCovered } from './page-cover.js';

/** Who had the keys before each surface that is open over the page. */
const lenders = new Map<HTMLElement, Element | null>();

/** For what opens over the page and may take the keys; `opener` gets them back where nobody had any. */
export function borrowFocus(surface: HTMLElement, opener: Element): void {
  const { activeElement, body } = document;
  lenders.set(surface, activeElement === body ? opener : activeElement);
}

/** For what closes: whoever has gone on elsewhere meanwhile keeps the keys. */
export function returnFocus(surface: HTMLElement): void {
  const { activeElement, body } = document;
  const lender = lenders.get(surface) ?? null;
  lenders.delete(surface);
  if (activeElement === body || surface.contains(activeElement)) giveFocusBack(lender);
}

const FIELDS = 'input, select, textarea';
/** Nothing in these wants the keys but fields, and the rows of the tree. */
const TOOLS = 'button, [role="separator"], .window-toolbar, .workspace-sidebar, .document-outline';

/** Whether keys do more where they are than press a button once more. */
function hasUseForKeys(element: Element | null): boolean {
  if (!element || element === document.body) return false;
  const isInSurface = [...lenders.keys()].some((surface) => surface.contains(element));
  return isInSurface || !element.matches('button:not([data-tree-item])');
}

/** Hears each press on the page: whoever writes or reads goes on, whatever tool they have pressed. */
export function leaveFocus(event: MouseEvent): void {
  const { target, button } = event;
  if (!(target instanceof Element) || !target.closest(TOOLS) || isPageCovered()) return;
  // Only their menu is asked for with another button.
  const takesKeys = target.closest(button === 0 ? `${FIELDS}, [data-tree-item]` : FIELDS);
  if (!takesKeys && (button !== 0 || hasUseForKeys(document.activeElement))) event.preventDefault();
}
