import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import { hideChartTooltips } from './content.js';
import { layOutTo } from './gradual-layout.js';
import { isWaiting, latePartsIn } from './late-parts.js';
import { scheduleSelectionPopoverPosition } from './line-selection.js';
import { updateOutlineFromContentScroll } from './outline.js';

const KEY_SCROLL_PX = 56;
const PAGE_SHARE = 0.86;
const LEAST_PAGE_PX = 120;
const BEYOND_THE_END = 1e7;

const { documentContent } = elements;

/** What lies over the document or follows it keeps up with its scrolling. */
export function handlePreviewScroll(): void {
  hideChartTooltips();
  scheduleSelectionPopoverPosition();
  requestAnimationFrame(updateOutlineFromContentScroll);
}

/** Where the document stays while it is drawn anew. Who writes at its end goes on seeing the end. */
export function placeToKeep(): number {
  const { scrollTop, clientHeight, scrollHeight } = documentContent;
  const isAtEnd = scrollTop > 0 && scrollTop + clientHeight >= scrollHeight - 1;
  return isAtEnd && state.mode === 'source' ? BEYOND_THE_END : scrollTop;
}

/**
 * Scrolls the document to a place, and holds it there while pictures and diagrams above it are still
 * being drawn.
 */
export function holdPlace(scrollTop: number): void {
  layOutTo(scrollTop);
  let waiting = latePartsIn(documentContent).filter(isWaiting);
  const held = { scrollTop };
  state.heldPlace = held;
  // The browser would move along with what grows.
  documentContent.style.overflowAnchor = 'none';
  const hold = () => {
    if (state.heldPlace !== held) return;
    documentContent.scrollTop = held.scrollTop;
    // A picture that fails gets its note a moment after it stopped loading.
    const hasWaited = waiting.length > 0;
    waiting = waiting.filter(isWaiting);
    const isShort =
      documentContent.scrollTop < scrollTop && documentContent.querySelector('.is-unfinished');
    if (hasWaited || isShort) requestAnimationFrame(hold);
    else releasePlace();
  };
  hold();
}

/** The reader moves on. */
export function releasePlace(): void {
  state.heldPlace = null;
  documentContent.style.overflowAnchor = '';
}

/** Scrolls the document while it has the focus itself. */
export function handlePreviewContentKeydown(event: KeyboardEvent): void {
  const hasModifier = event.metaKey || event.ctrlKey || event.altKey;
  if (event.target !== documentContent || event.defaultPrevented) return;
  if (hasModifier || event.isComposing || state.mode !== 'preview') return;
  const page = Math.trunc(Math.max(LEAST_PAGE_PX, documentContent.clientHeight * PAGE_SHARE));
  const distances = new Map([
    ['ArrowDown', KEY_SCROLL_PX],
    ['ArrowUp', -KEY_SCROLL_PX],
    [' ', event.shiftKey ? -page : page],
  ]);
  const distance = distances.get(event.key);
  if (distance === undefined) return;
  event.preventDefault();
  documentContent.scrollBy({ top: distance, behavior: 'instant' });
}
