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
  const [before, after] = [text.data, nextText.data];
  const start = firstDifference(before, after);
  const rest = Math.min(before.length, after.length) - start;
  let same = 0;
  while (same < rest && before.at(-1 - same) === after.at(-1 - same)) same += 1;
  text.replaceData(start, before.length - same - start, after.slice(start, after.length - same));
  return next.isEqualNode(shown);
}
