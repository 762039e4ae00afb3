// Where the lines of the source stand in the rendered document.
import { sourceLineForPreviewSync, sourceLineFromPreviewScroll } from '../../source-sync.js';
import { elements } from '../core/elements.js';
import { elementOfFragment } from './fragment.js';
import { layOutThrough, readWholeDocument, showLineNumbers } from './gradual-layout.js';
import { sourceBlocks } from './gutter.js';
import { releasePlace } from './scroll.js';

/** How far below its upper edge the document begins for a reader. */
const READING_OFFSET = 16;

const LINES_IN_BLOCKS =
  '[data-source-list-line], [data-source-table-line], [data-source-code-line]';

const { documentContent } = elements;

interface SourcePlace {
  readonly line: number;
  readonly element: HTMLElement;
}

/** A block, and what stands in it for lines of its own. */
function placesIn(block: HTMLElement): SourcePlace[] {
  const parts = block.querySelectorAll<HTMLElement>(LINES_IN_BLOCKS);
  return [block, ...parts].map((element) => {
    const { sourceStart, sourceListLine, sourceTableLine, sourceCodeLine } = element.dataset;
    const line = sourceStart ?? sourceListLine ?? sourceTableLine ?? sourceCodeLine;
    return { element, line: Number(line) };
  });
}

function placeOfLine(line: number, places: readonly SourcePlace[]): SourcePlace | undefined {
  const lines = places.map((place) => place.line);
  const target = sourceLineForPreviewSync(line, lines);
  return places.find((place) => place.line === target);
}

/** Scrolls the rendered document until a line of its source begins it. */
export function scrollPreviewToSourceLine(line: number): void {
  releasePlace();
  if (line === 1) documentContent.scrollTop = 0;
  if (line === 1) return;
  showLineNumbers(line, line);
  const blocks = sourceBlocks(documentContent).map((element) => ({
    element,
    line: Number(element.dataset['sourceStart']),
  }));
  const block = placeOfLine(line, blocks);
  const place = block && placeOfLine(line, placesIn(block.element));
  if (!place) return;
  layOutThrough(place.element);
  const distance =
    place.element.getBoundingClientRect().top - documentContent.getBoundingClientRect().top;
  documentContent.scrollTop += distance - READING_OFFSET;
}

export function scrollPreviewToEnd(): void {
  releasePlace();
  readWholeDocument();
  documentContent.scrollTop = documentContent.scrollHeight;
}

/** The source line of what a fragment names; null when the document has no such thing. */
export function lineOfFragment(fragment: string): number | null {
  const block = elementOfFragment(fragment)?.closest<HTMLElement>('.source-block');
  return block ? Number(block.dataset['sourceStart']) : null;
}

/** The source line with which the visible part of the rendered document begins. */
export function currentPreviewVisibleLine(): number | null {
  if (documentContent.scrollTop === 0) return 1;
  // A part of a pixel is lost where the page is zoomed.
  const contentTop = documentContent.getBoundingClientRect().top - 1;
  const blocks = sourceBlocks(documentContent);
  let [first, end] = [0, blocks.length];
  while (first < end) {
    const middle = Math.floor((first + end) / 2);
    const bottom = blocks[middle]?.getBoundingClientRect().bottom ?? 0;
    if (bottom <= contentTop) first = middle + 1;
    else end = middle;
  }
  const lineRects = blocks
    .slice(first, first + 2)
    .flatMap(placesIn)
    .map(({ line, element }) => ({ line, top: element.getBoundingClientRect().top }));
  return sourceLineFromPreviewScroll({ contentTop, lineRects });
}
