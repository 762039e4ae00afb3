// Where the reader is: an element, and how far below the upper edge it stands. Pictures, diagrams and
// datasets get their height later than the text around them, and files change while they are read. So a
// place is found first, and then held until all have their height or the reader moves on.
import { firstWhere } from '../../first-where.js';
import { lineInNewerText } from '../core/current-document.js';
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import type { Place } from '../core/state/document.js';
import { distanceFromTop, isInPage, isStillAt } from './distance.js';
import { firstLineInSight, lineOfPlace, placeOfLine } from './file-places.js';
import { focusPreviewDocumentContent } from './focus.js';
import { layOutFor } from './gradual-layout.js';
import { isWaiting, latePartsIn } from './late-parts.js';
import { fillUntil } from './previews/late-content.js';
import { keepScrolledParts } from './scrolled-parts.js';
import { elementOfLine, firstElementInSight, lineOf } from './source-places.js';

/** Leads the reader back to a text that is gone; answers whether it is there again. */
let returnToLostPlace: (() => boolean) | null = null;

/** Where the reader was last. */
let lastPlace: Place | null = null;

/** A browser that zooms shows the same pixels of the pane, and these are of other lines then. */
let pixelRatio = window.devicePixelRatio;

/** How far below the upper edge the text begins for a reader. */
const READING_OFFSET = 16;
const BEYOND_THE_END = 1e7;

const { documentContent } = elements;

/** A place by pixels: that of the document itself. */
function placeAt(scrollTop: number): Place {
  return { element: documentContent, distance: -scrollTop };
}

/** What has got its height since the last frame has moved the held place. */
function returnToHeldPlace(): void {
  const { heldPlace } = state;
  if (!heldPlace || !isInPage(heldPlace.element)) return;
  const { element, distance } = heldPlace;
  documentContent.scrollTop += Math.round(distanceFromTop(element) - distance);
}

function holdPlace(place: Place): void {
  const { element, distance } = place;
  layOutFor(place);
  let waiting = latePartsIn(documentContent).filter(isWaiting);
  state.heldPlace = place;
  lastPlace = place;
  returnToLostPlace = null;
  // The browser would move along with what grows.
  documentContent.style.overflowAnchor = 'none';
  const hold = () => {
    if (state.heldPlace !== place) return;
    returnToHeldPlace();
    waiting = waiting.filter(isWaiting);
    const isShort =
      distanceFromTop(element) > distance + 1 && documentContent.querySelector('.is-unfinished');
    if (isInPage(element) && (waiting.length > 0 || isShort)) requestAnimationFrame(hold);
    else stopHolding();
  };
  hold();
}

function stopHolding(): void {
  state.heldPlace = null;
  documentContent.style.overflowAnchor = '';
}

/** The reader moves on. */
export function releasePlace(): void {
  stopHolding();
  returnToLostPlace = null;
}

/** Leads the reader to an element of the document. */
export function showPlace(element: Element, distance = READING_OFFSET): void {
  // A wide table scrolls its rows by itself.
  element.scrollIntoView({ block: 'center', inline: 'nearest' });
  holdPlace({ element, distance });
  state.tabStart = element;
}

export function isInSight(node: Node): boolean {
  if (!node.isConnected) return false;
  const range = document.createRange();
  range.selectNode(node);
  const { top, bottom } = range.getBoundingClientRect();
  const pane = documentContent.getBoundingClientRect();
  return bottom > pane.top && top < pane.bottom;
}

/** Leads the reader to a line of the source; the first one shows with the space above it. */
export function showLine(line: number, distance?: number): void {
  const element = line === 1 ? undefined : elementOfLine(line);
  if (element) showPlace(element, distance);
  else showScrollTop(0);
}

/** Leads the reader to where they left the document; its beginning is at 0. */
export function showScrollTop(scrollTop: number): void {
  holdPlace(placeAt(scrollTop));
}

export function showEnd(): void {
  showScrollTop(BEYOND_THE_END);
}

/** The source line with which the visible part of the rendered document begins. */
export function currentPreviewVisibleLine(): number | null {
  returnToHeldPlace();
  if (documentContent.scrollTop === 0) return 1;
  const element = firstElementInSight();
  return element ? lineOf(element) : null;
}

/** Parts of a JSON file have names, which they keep. */
const namedParts = () => [...documentContent.querySelectorAll('[data-part]')];

/** Looks at a few of them only: a reader who scrolls waits for it. */
function firstPartInSight(): Element | undefined {
  // What stands in a closed one has no place.
  const parts = [...documentContent.querySelectorAll('[data-part]:not(details:not([open]) *)')];
  const first = parts[firstWhere(parts, (part) => distanceFromTop(part) >= 0)];
  return first && distanceFromTop(first) < documentContent.clientHeight ? first : undefined;
}

/** Looks as far down as the document reached before. */
function samePart(element: Place['element'], heightBefore: number): Element | undefined {
  const name = element instanceof Element ? element.getAttribute('data-part') : null;
  if (name === null) return undefined;
  const find = () => namedParts().find((part) => part.getAttribute('data-part') === name);
  const list = documentContent.querySelector('.is-unfinished');
  if (list) fillUntil(list, () => Boolean(find()) || documentContent.scrollHeight > heightBefore);
  return find();
}

/** Who is at the very top stays there, and who writes at the end goes on seeing the end. */
function placeOfReader(): Place {
  const { scrollTop, clientHeight, scrollHeight } = documentContent;
  if (scrollTop === 0) return placeAt(0);
  const isAtEnd = scrollTop + clientHeight >= scrollHeight - 1;
  if (isAtEnd && state.mode === 'source') return placeAt(BEYOND_THE_END);
  if (lastPlace && lastPlace.element !== documentContent && isStillAt(lastPlace)) return lastPlace;
  const element = firstLineInSight() ?? firstPartInSight();
  return element ? { element, distance: distanceFromTop(element) } : placeAt(scrollTop);
}

/** Goes along with the reader, and leads them back to what they saw before the page was zoomed. */
export function followReader(): void {
  const isZoomed = window.devicePixelRatio !== pixelRatio;
  pixelRatio = window.devicePixelRatio;
  if (documentContent.clientHeight === 0) return;
  if (isZoomed && lastPlace) holdPlace(lastPlace);
  else lastPlace = state.heldPlace ?? placeOfReader();
}

/** The function that comes back leads the reader to the same text again; it answers whether all is there. */
function rememberPlace(): () => boolean {
  const { currentDocument: before } = state;
  const place = state.heldPlace ?? placeOfReader();
  const line = lineOfPlace(place.element);
  const scrollPartsAgain = keepScrolledParts(place);
  const { scrollLeft, scrollTop, scrollHeight } = documentContent;
  return () => {
    const { currentDocument: after } = state;
    const lineNow = (oldLine: number) =>
      before && after ? lineInNewerText(oldLine, before, after) : undefined;
    const arePartsThere = scrollPartsAgain(lineNow);
    const isKept = place.element instanceof Element && place.element.isConnected;
    const element = isKept
      ? place.element
      : (samePart(place.element, scrollHeight) ?? placeOfLine(lineNow(line)));
    documentContent.scrollLeft = scrollLeft;
    if (element) holdPlace(isKept ? place : { ...place, element });
    else showScrollTop(scrollTop);
    return arePartsThere && element !== undefined;
  };
}

/** The link or number that had the keys may have gone when the document is drawn: then it gets them itself. */
export function keepReadersKeys(): () => void {
  const hasKeys = () => documentContent.contains(document.activeElement);
  const hadKeys = hasKeys();
  return () => {
    if (hadKeys && !hasKeys()) focusPreviewDocumentContent();
  };
}

/**
 * Remembers where the reader is while the document is drawn anew. The function that comes back leads
 * them there again. Many programs empty a file before they write it: what was read is looked for until
 * it is back, or the reader moves on.
 */
export function keepPlace(): () => void {
  const returnToLost = returnToLostPlace;
  const returnToPlace = rememberPlace();
  const returnKeys = keepReadersKeys();
  return () => {
    returnKeys();
    if (returnToLost?.()) return;
    const isThere = returnToPlace();
    returnToLostPlace = returnToLost ?? (isThere ? null : returnToPlace);
  };
}
