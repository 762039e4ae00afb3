import { isForInputMethod } from '../../input-method.js';
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import { hideChartTooltips } from './content.js';
import { scheduleSelectionPopoverPosition } from './line-selection.js';
import { updateOutlineFromContentScroll } from './outline.js';

const KEY_SCROLL_PX = 56;
const PAGE_SHARE = 0.86;
const LEAST_PAGE_PX = 120;

const { documentContent } = elements;

/** What lies over the document or follows it keeps up with its scrolling. */
export function handlePreviewScroll(): void {
  hideChartTooltips();
  scheduleSelectionPopoverPosition();
  requestAnimationFrame(updateOutlineFromContentScroll);
}

/** Scrolls the document while it has the focus itself. */
export function handlePreviewContentKeydown(event: KeyboardEvent): void {
  const hasModifier = event.metaKey || event.ctrlKey || event.altKey;
  if (event.target !== documentContent || event.defaultPrevented) return;
  if (hasModifier || isForInputMethod(event) || state.mode !== 'preview') return;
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
