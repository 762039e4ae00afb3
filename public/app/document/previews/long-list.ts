import { elements } from '../../core/elements.js';

const BATCH_SIZE = 500;

/** Adds the elements of a list as the reader comes near its end: all at once could hold the page. */
export function fillAsNeeded(
  list: HTMLElement,
  count: number,
  make: (index: number) => Element,
): void {
  let filled = 0;
  const addBatch = () => {
    end.disconnect();
    const next = Math.min(filled + BATCH_SIZE, count);
    for (; filled < next; filled += 1) list.append(make(filled));
    const isUnfinished = filled < count;
    list.classList.toggle('is-unfinished', isUnfinished);
    if (isUnfinished && list.lastElementChild) end.observe(list.lastElementChild);
  };
  const end = new IntersectionObserver(
    ([entry]) => {
      if (entry?.isIntersecting) addBatch();
    },
    { root: elements.documentContent, rootMargin: '100%' },
  );
  addBatch();
}
