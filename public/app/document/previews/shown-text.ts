import { firstDifference } from '../../../document-changes.js';

/**
 * Gives the text of a shown preview what the next one has, so that a log that grows keeps what the
 * reader has selected. Answers whether the two are the same by then.
 */
export function rewriteShownText(shown: Element | null, next: Element): boolean {
  const [text, nextText] = [shown, next].map(
    (preview) => preview?.querySelector('pre > code')?.firstChild,
  );
  if (!(text instanceof Text && nextText instanceof Text)) return false;
  const start = firstDifference(text.data, nextText.data);
  text.replaceData(start, text.length - start, nextText.data.slice(start));
  return next.isEqualNode(shown);
}
