import { elements } from '../core/elements.js';
import type { Place } from '../core/state/document.js';

const { documentContent } = elements;

export function isInPage(element: Place['element']): boolean {
  return element instanceof Element ? element.isConnected : element.startContainer.isConnected;
}

/**
 * How far something stands below the upper edge of what it scrolls in; that itself by what is scrolled
 * above it.
 */
export function distanceFromTop(
  element: Place['element'],
  pane: Element = documentContent,
): number {
  if (element === pane) return -pane.scrollTop;
  return element.getBoundingClientRect().top - pane.getBoundingClientRect().top;
}

/**
 * A place that holds is not to be measured again: parts of a pixel would add up while a file is written
 * again and again.
 */
export function isStillAt({ element, distance }: Place, pane?: Element): boolean {
  return isInPage(element) && Math.abs(distanceFromTop(element, pane) - distance) < 1;
}
