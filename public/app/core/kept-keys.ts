// Whoever writes or reads keeps the keys, whatever they press or look into beside the text.
import { focusedElement, giveFocus, mayHaveFocus } from './focus.js';

interface Loan {
  /** What is open over the page. */
  readonly surface: HTMLElement;
  /** Who had the keys before, and who gets them where that one has gone. */
  readonly lenders: readonly Element[];
}

const loans = new Map<HTMLElement, Loan>();

/** The one of what is open over the page that an element is in; another each time that it opens. */
export function loanAt(target: EventTarget | null): Loan | undefined {
  if (!(target instanceof Node)) return undefined;
  return [...loans.values()].find(({ surface }) => surface.contains(target));
}

/** For what opens over the page and may take the keys; `opener` gets them back where nobody had any. */
export function borrowFocus(surface: HTMLElement, opener: Element | null = null): void {
  const focused = focusedElement();
  // What opens from a menu may outlast it.
  const lenders = [focused, ...(loanAt(focused)?.lenders ?? []), opener];
  loans.set(surface, { surface, lenders: lenders.filter((lender) => lender !== null) });
}

/** For what closes: whoever has gone on elsewhere meanwhile keeps the keys. */
export function returnFocus(surface: HTMLElement): void {
  const { activeElement, body } = document;
  const lender = loans.get(surface)?.lenders.find(mayHaveFocus);
  loans.delete(surface);
  if (lender && (activeElement === body || surface.contains(activeElement))) giveFocus(lender);
}

const FIELDS = 'input, select, textarea';
/** Dialogs let their words be selected, and their buttons be pressed again. */
const IN_DIALOGS = '[role="dialog"] :is(button, [tabindex])';

/** Whether keys do more where they are than press a button once more. */
function hasUseForKeys(element: Element | null): boolean {
  if (!element || element === document.body) return false;
  return loanAt(element) !== undefined || !element.matches('button:not([data-tree-item])');
}

/** Whether a press is for something else than the document's words; some tools stand among them. */
function isBesideWords(target: Element): boolean {
  const isTool = target.closest('button, .live-edit-toolbar') !== null;
  return isTool || !target.closest('.document-content, .source-editor');
}

/** Hears each press before all others: whoever writes or reads goes on, whatever tool they pressed. */
export function leaveFocus(event: MouseEvent): void {
  const { target, type, button } = event;
  if (!(target instanceof Element) || !isBesideWords(target)) return;
  // No other press follows where a button rests.
  if (type === 'pointerdown' && !target.closest('button:disabled')) return;
  // Only their menu is asked for with another button.
  const takers = button === 0 ? `${FIELDS}, [data-tree-item], ${IN_DIALOGS}` : FIELDS;
  if (target.closest(takers)) return;
  if (button !== 0 || hasUseForKeys(document.activeElement)) event.preventDefault();
}
