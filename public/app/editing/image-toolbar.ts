import { createElement } from '../../create-element.js';
import { elements } from '../core/elements.js';
import type { LiveEditTarget } from '../core/state/editing.js';
import type { ImageAttributes } from './editor-host.js';
import { targetElement } from './live-toolbar.js';

function showCaption(frame: Element, caption: string): void {
  const element = frame.querySelector('.tessen-image-caption');
  if (caption === '') element?.remove();
  else if (element) element.textContent = caption;
  else {
    const tag = frame.matches('figure') ? 'figcaption' : 'span';
    frame.append(createElement(tag, 'tessen-image-caption', {}, [caption]));
  }
}

/** Shows a rewritten image at once; the preview is drawn anew only after the next save. */
export function showImageLine(target: LiveEditTarget, attributes: ImageAttributes): void {
  const image = targetElement(target);
  const frame = image?.closest<HTMLElement>('.tessen-image-frame');
  if (!image || !frame || !elements.documentContent.contains(image)) return;
  const { 'data-align': align = 'left', 'data-caption': caption = '', width } = attributes;
  frame.classList.toggle('is-align-center', align === 'center');
  frame.classList.toggle('is-align-left', align !== 'center');
  frame.dataset['imageAlign'] = align;
  image.dataset['imageAlign'] = align;
  if (caption === '') delete image.dataset['imageCaption'];
  else image.dataset['imageCaption'] = caption;
  if (width) image.setAttribute('width', width);
  showCaption(frame, caption);
}
