import { elements } from '../core/elements.js';
import { scheduleAnchoredSourceLineGutterSync } from './gutter.js';

const { documentContent } = elements;

/**
 * A document that opens at its top is shown before the browser has laid out all of it: the rest of a
 * long one follows right after the first paint.
 */
export function paintTopFirst(): void {
  documentContent.classList.add('is-opening');
  requestAnimationFrame(() => {
    setTimeout(() => {
      documentContent.classList.remove('is-opening');
      scheduleAnchoredSourceLineGutterSync();
    });
  });
}
