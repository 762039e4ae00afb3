// Whoever writes or reads keeps the keys, whatever they press or look into beside the text.
import { focusedElement, giveFocus } from './focus.js';
import { isPageCovered } from './page-cover.js';

interface Loan {
  /** What is open over the page. */
  readonly surface: HTMLElement;
  /** Who had the keys before. */
  readonly lender: Element | null;
}

const loans = new Map<HTMLElement, Loan>();

/** The one of what is open over the page that an element is in; another each time that it opens. */
export function loanAt(target: EventTarget | null): Loan | undefined {
  if (!(target instanceof Node)) return undefined;
  return [...loans.values()].find(({ surface }) => surface.contains(target));
}

/** For what opens over the page and may take the keys; `opener` gets them back where nobody had any. */
export function borrowFocus(surface: HTMLElement, opener: Element | null = null): void {
  loans.set(surface, { surface, lender: focusedElement() ?? opener });
}

/** For what closes: whoever has gone on elsewhere meanwhile keeps the keys. */
export function returnFocus(surface: HTMLElement): void {
  const { activeElement, body } = document;
  const lender = loans.get(surface)?.lender;
  loans.delete(surface);
  if (lender && (activeElement === body || surface.contains(activeElement))) giveFocus(lender);
}

const FIELDS = 'input, select, textarea';
/** Nothing in these wants the keys but fields, and the rows of the tree. */
const TOOLS = 'button, [role="separator"], .window-toolbar, .workspace-sidebar, .document-outline';

/** Whether keys do more where they are than press a button once more. */
function hasUseForKeys(element: Element | null): boolean {
  if (!element || element === document.body) return false;
  return loanAt(element) !== undefined || !element.matches('button:not([data-tree-item])');
}

/** Hears each press on the page: whoever writes or reads goes on, whatever tool they have pressed. */
export function leaveFocus(event: MouseEvent): void {
  const { target, button } = event;
  if (!(target instanceof Element) || !target.closest(TOOLS) || isPageCovered()) return;
  // Only their menu is asked for with another button.
  const takesKeys = target.closest(button === 0 ? `${FIELDS}, [data-tree-item]` : FIELDS);
  if (!takesKeys && (button !== 0 || hasUseForKeys(document.activeElement))) event.preventDefault();
}
