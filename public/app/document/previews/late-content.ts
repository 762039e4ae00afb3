// Large files have far more values than anybody reads, so most of them are made when the reader comes
// to them.
import { elements } from '../../core/elements.js';

/** In elements. */
const BATCH_SIZE = 5000;
/** Each line of a tree counts for as many. */
const LEAST_SIZE = 10;

/** What makes the rest of an element's content. */
const makers = new WeakMap<Element, () => void>();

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

/** Makes all that the reader has not come to yet. */
export function makeAllContent(root: Element): void {
  const unmade = () => [...root.querySelectorAll<HTMLElement>('.is-unmade, .is-unfinished')];
  for (let parts = unmade(); parts.length > 0; parts = unmade()) parts.forEach(makeContent);
}

/** Adds the elements of a list as the reader comes near its end: all at once could hold the page. */
export function fillAsNeeded(
  list: HTMLElement,
  count: number,
  make: (index: number) => Element,
): void {
  let filled = 0;
  const addBatch = (size = BATCH_SIZE) => {
    end.disconnect();
    for (let added = 0; filled < count && added < size; filled += 1) {
      const element = make(filled);
      list.append(element);
      added += Math.max(LEAST_SIZE, element.querySelectorAll('*').length);
    }
    const isUnfinished = filled < count;
    list.classList.toggle('is-unfinished', isUnfinished);
    if (isUnfinished && list.lastElementChild) end.observe(list.lastElementChild);
  };
  const end = new IntersectionObserver(
    (entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) addBatch();
    },
    { root: elements.documentContent, rootMargin: '100%' },
  );
  makers.set(list, () => addBatch(Infinity));
  addBatch();
}
