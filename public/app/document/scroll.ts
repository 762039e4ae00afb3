import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import { hideChartTooltips } from './content.js';
import { layOutTo } from './gradual-layout.js';
import { isWaiting, latePartsIn } from './late-parts.js';
import { scheduleSelectionPopoverPosition } from './line-selection.js';
import { updateOutlineFromContentScroll } from './outline.js';

const { documentContent } = elements;

/** What lies over the document or follows it keeps up with its scrolling. */
export function handlePreviewScroll(): void {
  hideChartTooltips();
  scheduleSelectionPopoverPosition();
  requestAnimationFrame(updateOutlineFromContentScroll);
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
    waiting = waiting.filter(isWaiting);
    const isShort =
      documentContent.scrollTop < scrollTop && documentContent.querySelector('.is-unfinished');
    if (waiting.length > 0 || isShort) requestAnimationFrame(hold);
    else releasePlace();
  };
  hold();
}

/** The reader moves on. */
export function releasePlace(): void {
  state.heldPlace = null;
  documentContent.style.overflowAnchor = '';
}
