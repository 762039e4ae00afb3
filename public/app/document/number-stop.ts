// Tab stops at one line number, since a document has hundreds; the arrows lead from it to the others.
// Whoever hears the document would hear a number before each line, so they hear of that block's alone.
import { elements } from '../core/elements.js';
import { gutterButtons } from './gutter.js';

const { documentContent } = elements;

const lineNumbers = () => gutterButtons(documentContent).map(({ element }) => element);

function stopAt(number: HTMLElement): void {
  const before = documentContent.querySelector<HTMLElement>('[data-source-line][tabindex="0"]');
  if (before) before.tabIndex = -1;
  before?.parentElement?.setAttribute('aria-hidden', 'true');
  number.tabIndex = 0;
  number.parentElement?.removeAttribute('aria-hidden');
}

/** The number that was used last is the one to come back to. */
export function stopAtFocusedNumber({ target }: Event): void {
  if (target instanceof HTMLElement && target.matches('[data-source-line]')) stopAt(target);
}

export function stopAtNumberBehind(place: ChildNode): void {
  const next = lineNumbers().find(
    (number) =>
      number.checkVisibility({ visibilityProperty: true }) &&
      (number === place ||
        place.compareDocumentPosition(number) & Node.DOCUMENT_POSITION_FOLLOWING),
  );
  if (next) stopAt(next);
}

export function handleLineNumberKeydown(event: KeyboardEvent): void {
  const { key, target } = event;
  if (key !== 'ArrowUp' && key !== 'ArrowDown') return;
  const numbers = lineNumbers();
  const index = numbers.findIndex((number) => number === target);
  if (index < 0) return;
  event.preventDefault();
  const others = key === 'ArrowDown' ? numbers.slice(index + 1) : numbers.slice(0, index).reverse();
  // What is hidden takes no focus.
  others.find((number) => {
    number.focus();
    return document.activeElement === number;
  });
}
