// To lay out a long document takes longer than a reader wants to wait. So only its beginning is laid
// out at once; the rest comes in parts, one with each frame. What measures an element of a later part
// before its turn makes the browser lay out that part at once.
import { createElement } from '../core/create-element.js';
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import { syncAnchoredSourceLineGutters } from './gutter.js';

const FIRST_BLOCKS = 50;
const BLOCKS_PER_PART = 40;

const { documentContent } = elements;

/** Divides the blocks of a new document, which is not in the page yet. */
export function postponeLayout(content: DocumentFragment): void {
  const blocks = [...content.children].slice(FIRST_BLOCKS);
  const parts: HTMLElement[] = [];
  for (let start = 0; start < blocks.length; start += BLOCKS_PER_PART) {
    const part = blocks.slice(start, start + BLOCKS_PER_PART);
    parts.push(createElement('div', 'document-part is-postponed', {}, part));
  }
  content.append(...parts);
  state.postponedParts = parts;
  if (parts.length === 0) return;
  requestAnimationFrame(estimateHeights);
  continueInNextFrame();
}

/** The rest of a document is about as high as its beginning, so the scroll bar hardly changes. */
function estimateHeights(): void {
  const [next] = state.postponedParts;
  const first = documentContent.firstElementChild;
  if (!next || !first) return;
  const height = next.getBoundingClientRect().top - first.getBoundingClientRect().top;
  const estimate = Math.round((height / FIRST_BLOCKS) * BLOCKS_PER_PART);
  for (const part of state.postponedParts) {
    part.style.containIntrinsicBlockSize = `auto ${estimate}px`;
  }
}

function layOutNextPart(): void {
  const [part, ...others] = state.postponedParts;
  if (!part) return;
  part.classList.remove('is-postponed');
  syncAnchoredSourceLineGutters(part);
  state.postponedParts = others;
}

function continueInNextFrame(): void {
  state.layoutFrame ??= requestAnimationFrame(() => {
    state.layoutFrame = null;
    layOutNextPart();
    if (state.postponedParts.length > 0) continueInNextFrame();
  });
}

/** Lays the document out as far as an element and the screen below it. */
export function layOutThrough(element: Element): void {
  const isBefore = () => state.postponedParts.some((part) => part.contains(element));
  while (isBefore()) layOutNextPart();
  layOutNextPart();
}

/** Lays the document out as far as the reader sees when it is scrolled to a place. */
export function layOutTo(scrollTop: number): void {
  const isShort = () => {
    const [next] = state.postponedParts;
    if (!next) return false;
    const distance = next.getBoundingClientRect().top - documentContent.getBoundingClientRect().top;
    return documentContent.scrollTop + distance < scrollTop + documentContent.clientHeight;
  };
  while (isShort()) layOutNextPart();
}
