// What scrolls by itself within the document, as a wide table does: when it is drawn anew, the reader's
// row and column stay in sight there.
import { elements } from '../core/elements.js';
import type { Place } from '../core/state/document.js';
import { distanceFromTop, isStillAt } from './distance.js';
import { lineOfPlace } from './file-places.js';
import { scrollsByItself } from './gutter.js';
import { elementOfLine, firstReachingBelow } from './source-places.js';

/** What the reader has scrolled within the document, as wide tables, and where it was kept last. */
let scrolledParts: ReadonlyMap<Element, Place | null> = new Map();

const SCROLLING_PARTS = 'pre, .table-scroll, .mdx-flow-scroll, .mdx-chart';
const LINES = 'tbody [data-source-table-line], [data-source-code-line]';

export function rememberScrolledPart({ target }: Pick<Event, 'target'>): void {
  if (!(target instanceof Element) || target === elements.documentContent) return;
  if (scrolledParts.has(target)) return;
  // Each of the others would keep the whole document in memory that it was a part of.
  const shown = [...scrolledParts].filter(([part]) => part.isConnected);
  scrolledParts = new Map([...shown, [target, null]]);
}

/** The first row in sight, below the header. Who sees the very top goes on seeing it. */
function placeIn(part: Element, last: Place | null): Place {
  if (last && isStillAt(last, part)) return last;
  const lines = [...part.querySelectorAll<HTMLElement>(LINES)].filter(({ hidden }) => !hidden);
  const header = part.querySelector('thead')?.offsetHeight ?? 0;
  const { top } = part.getBoundingClientRect();
  const paneTop = elements.documentContent.getBoundingClientRect().top;
  const isTopInSight = part.scrollTop === 0 && top >= paneTop;
  const first = isTopInSight
    ? undefined
    : firstReachingBelow(Math.max(top + header, paneTop), lines);
  return first
    ? { element: first, distance: distanceFromTop(first, part) }
    : { element: part, distance: 0 };
}

/**
 * The function that comes back scrolls them again; it is told where lines stand by then, and answers
 * whether all parts are there. A table with which the visible part begins counts as scrolled.
 */
export function keepScrolledParts({
  element: firstInSight,
}: Place): (lineNow: (line: number) => number | undefined) => boolean {
  const isTable = firstInSight instanceof HTMLElement && scrollsByItself(firstInSight);
  const table = isTable && firstInSight.querySelector('.table-scroll');
  if (table) rememberScrolledPart({ target: table });
  const kept = [...scrolledParts]
    .filter(([part]) => part.isConnected)
    .map(([part, last]) => {
      const { scrollTop, scrollLeft } = part;
      const place = placeIn(part, last);
      return { part, scrollTop, scrollLeft, place, line: lineOfPlace(place.element) };
    });
  return (lineNow) => {
    const newParts = new Map<Element, Place | null>();
    for (const { part, scrollTop, scrollLeft, place, line } of kept) {
      const newLine = part.isConnected ? undefined : lineNow(line);
      const element = newLine === undefined ? undefined : elementOfLine(newLine);
      const ownPart = element?.closest(SCROLLING_PARTS);
      // What was taken out for a moment has lost its place, too.
      const newPart = part.isConnected
        ? part
        : (ownPart ?? element?.querySelector(SCROLLING_PARTS));
      newPart?.scrollTo(scrollLeft, scrollTop);
      if (element && ownPart) {
        ownPart.scrollTop += distanceFromTop(element, ownPart) - place.distance;
      }
      if (newPart) newParts.set(newPart, ownPart && element ? { ...place, element } : null);
    }
    scrolledParts = newParts;
    return newParts.size === kept.length;
  };
}
