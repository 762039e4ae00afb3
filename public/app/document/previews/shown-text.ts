import { stretchBetween } from '../../../hunks.js';

/**
 * Gives the text of a shown preview what the next one has, so that a log that grows keeps what the
 * reader has selected. Answers whether the two are the same by then.
 */
export function rewriteShownText(shown: Element | null, next: Element): boolean {
  const [text, nextText] = [shown, next].map(
    (preview) => preview?.querySelector('pre > code')?.firstChild,
  );
  if (!(text instanceof Text && nextText instanceof Text)) return false;
  const { beforeStart, beforeEnd, afterEnd } = stretchBetween(text.data, nextText.data);
  const written = nextText.data.slice(beforeStart, afterEnd);
  text.replaceData(beforeStart, beforeEnd - beforeStart, written);
  return next.isEqualNode(shown);
}
