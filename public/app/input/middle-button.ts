import { isTextTarget } from '../core/page-cover.js';

const MIDDLE_BUTTON = 1;

/**
 * On Linux that button pastes what was selected last: at the cursor, which most presses leave where it is.
 * Firefox does so with the click, by which it also opens links.
 */
export function refuseSelection(event: MouseEvent): void {
  const { button, target, type } = event;
  if (button !== MIDDLE_BUTTON || isTextTarget(target)) return;
  const isLink = target instanceof Element && target.closest('a') !== null;
  if (type === 'mouseup' || !isLink) event.preventDefault();
}
