import { isMacPlatform } from '../core/tooltips.js';

/**
 * On a Mac a press with Control opens a menu. Safari tells of a click after it, which would close the page's own
 * menu again, and open the file under it.
 */
export function refuseControlClick(event: MouseEvent): void {
  // Keys click, too, without a count.
  if (event.detail === 0 || !event.ctrlKey || !isMacPlatform()) return;
  event.preventDefault();
  event.stopPropagation();
}
