import { hideChartTooltips } from './content.js';
import { scheduleSelectionPopoverPosition } from './line-selection.js';
import { updateOutlineFromContentScroll } from './outline.js';

/** What lies over the document or follows it keeps up with its scrolling. */
export function handlePreviewScroll(): void {
  hideChartTooltips();
  scheduleSelectionPopoverPosition();
  requestAnimationFrame(updateOutlineFromContentScroll);
}
