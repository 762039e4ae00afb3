// Where the lines of the source stand in the rendered document.
import { firstWhere } from '../../first-where.js';
import { sourceLineForPreviewSync, sourceLineFromPreviewScroll } from '../../source-sync.js';
import { elements } from '../core/elements.js';
import { showLineNumbers } from './gradual-layout.js';
import { scrollsByItself, sourceBlocks } from './gutter.js';

/** Inside a block: items, rows, lines of code, and the numbers of a component. */
const LINES_IN_BLOCKS =
  '[data-source-list-line], [data-source-table-line], [data-source-code-line], ' +
  '.source-line-gutter:not([data-source-line-layout]) > [data-source-line]';

const { documentContent } = elements;

interface SourcePlace {
  readonly line: number;
  readonly element: HTMLElement;
}

/** Its own line, or that of what it stands in. */
export function lineOf(element: Element): number {
  const owner = element.closest<HTMLElement>(`[data-source-start], ${LINES_IN_BLOCKS}`);
  const { sourceStart, sourceListLine, sourceTableLine, sourceCodeLine, sourceLine } =
    owner?.dataset ?? {};
  const line = sourceStart ?? sourceListLine ?? sourceTableLine ?? sourceCodeLine ?? sourceLine;
  return Number(line);
}

function placesOf(places: readonly HTMLElement[]): SourcePlace[] {
  return places.map((element) => ({ element, line: lineOf(element) }));
}

/** A block, and what stands in it for lines of its own. */
function placesIn(block: HTMLElement): SourcePlace[] {
  return placesOf([block, ...block.querySelectorAll<HTMLElement>(LINES_IN_BLOCKS)]);
}

function elementAt(line: number | null, places: readonly SourcePlace[]): HTMLElement | undefined {
  return places.find((place) => place.line === line)?.element;
}

/** What shows a line of the source, or else the nearest one before it. */
export function elementOfLine(line: number): HTMLElement | undefined {
  showLineNumbers(line, line);
  const nearest = (places: readonly SourcePlace[]) => {
    const lines = places.map((place) => place.line);
    return elementAt(sourceLineForPreviewSync(line, lines), places);
  };
  const block = nearest(placesOf(sourceBlocks(documentContent)));
  return block && nearest(placesIn(block));
}

/** The first of elements that stand one below the other to reach below a height; measures only a few. */
export function firstReachingBelow<Part extends Element>(
  top: number,
  stack: readonly Part[],
): Part | undefined {
  return stack[firstWhere(stack, (part) => part.getBoundingClientRect().bottom > top)];
}

/** With what the visible part of the rendered document begins: the first thing that begins there. */
export function firstElementInSight(): HTMLElement | undefined {
  const { top, bottom } = documentContent.getBoundingClientRect();
  // A part of a pixel is lost where the page is zoomed.
  const contentTop = top - 1;
  const blocks = sourceBlocks(documentContent);
  const firstBlock = firstReachingBelow(contentTop, blocks);
  const first = firstBlock ? blocks.indexOf(firstBlock) : blocks.length;
  const places = blocks
    .slice(first, first + 2)
    .flatMap((block) => (scrollsByItself(block) ? placesOf([block]) : placesIn(block)));
  const lineRects = places
    .map(({ line, element }) => ({ line, top: element.getBoundingClientRect().top }))
    .filter((rect) => rect.top < bottom);
  return elementAt(sourceLineFromPreviewScroll({ contentTop, lineRects }), places);
}
