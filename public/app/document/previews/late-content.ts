// Large files have far more values than anybody reads, so most of them are made when the reader comes
// to them.
import { elements } from '../../core/elements.js';

/** In elements. */
const BATCH_SIZE = 5000;
/** Each line of a tree counts for as many. */
const LEAST_SIZE = 10;

/** What makes the rest of an element's content. */
const makers = new WeakMap<Element, (size?: number) => void>();

/** Remembers how the content of a closed or shortened element is made. */
export function makeLater(element: HTMLElement, make: () => void): void {
  element.classList.add('is-unmade');
  makers.set(element, () => {
    element.classList.remove('is-unmade');
    make();
  });
}

/** Makes an element's content, unless it is there. */
export function makeContent(element: HTMLElement): void {
  if (element.matches('.is-unmade, .is-unfinished')) makers.get(element)?.();
}

/** Goes on with a list, also with one that had come to its end. */
export function fillFurther(list: Element): void {
  makers.get(list)?.(BATCH_SIZE);
}

/** Goes on with a shortened list until it has what is looked for. */
export function fillUntil(list: Element, isThere: () => boolean): void {
  while (!isThere() && list.matches('.is-unfinished')) fillFurther(list);
}

/** What is made may hold more of the same. */
function makeEach(root: Element, selector: string): void {
  const unmade = () => [...root.querySelectorAll<HTMLElement>(selector)];
  for (let parts = unmade(); parts.length > 0; parts = unmade()) parts.forEach(makeContent);
}

/** Makes all that the reader has not come to yet. */
export function makeAllContent(root: Element): void {
  makeEach(root, '.is-unmade, .is-unfinished');
}

/** Fills all lists that are shortened; what the reader has closed stays so. */
export function fillShownLists(root: Element): void {
  makeEach(root, ':is(.is-unmade, .is-unfinished):not(details:not([open]) *)');
}

/** Adds the elements of a list as the reader comes near its end: all at once could hold the page. */
export function fillAsNeeded(list: HTMLElement, makeNext: () => Element | undefined): void {
  const addBatch = (size = BATCH_SIZE) => {
    end.disconnect();
    let next: Element | undefined;
    for (let added = 0; added < size;) {
      next = makeNext();
      if (!next) break;
      list.append(next);
      added += Math.max(LEAST_SIZE, next.querySelectorAll('*').length);
    }
    list.classList.toggle('is-unfinished', next !== undefined);
    if (next) end.observe(next);
  };
  const end = new IntersectionObserver(
    (entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) addBatch();
    },
    { root: elements.documentContent, rootMargin: '100%' },
  );
  makers.set(list, (size = Infinity) => addBatch(size));
  addBatch();
}
