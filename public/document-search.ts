import type { TextRange } from '../src/types/source-lines.js';

export const DEFAULT_MATCH_LIMIT = 5000;

export const DEFAULT_EXCLUDED_SELECTOR =
  '.source-line-gutter, [hidden], [aria-hidden="true"], script, style';

/** A phrase goes on in the next line of its paragraph, behind that line's margin. */
const BETWEEN_WORDS = String.raw`(?:\s|[^\S\n]*\n[ \t>]*?)`;

/**
 * A phrase is looked for word by word. One pattern for all of it would try each way between its words with
 * each other one, and may be longer than browsers take.
 */
function patternsOf(query: string): readonly RegExp[] {
  const literal = query.replace(/[.*+?^${}()|[\]\\]/g, String.raw`\$&`);
  const words = literal.split(/(?<=\S) (?=\S)/);
  return words.map((word, index) => new RegExp((index > 0 ? BETWEEN_WORDS : '') + word, 'iuy'));
}

/** Every place where a text holds the query as it is typed, whatever its case. */
export function findTextMatches(
  text: string,
  query: string,
  { limit = DEFAULT_MATCH_LIMIT }: { readonly limit?: number } = {},
): TextRange[] {
  const matches: TextRange[] = [];
  if (query === '') return matches;
  const patterns = patternsOf(query);
  let to = 0;
  for (const { index: from } of text.matchAll(new RegExp(`(?=${patterns[0]?.source})`, 'giu'))) {
    if (matches.length >= limit) break;
    if (from < to) continue;
    let end = from;
    const isWhole = patterns.every((pattern) => {
      pattern.lastIndex = end;
      const isThere = pattern.test(text);
      end = pattern.lastIndex;
      return isThere;
    });
    if (!isWhole) continue;
    to = end;
    matches.push({ from, to });
  }
  return matches;
}

/** A match in the joined text of a page region, and the nodes that it covers. */
export interface DocumentTextMatch extends TextRange {
  readonly range: StaticRange;
}

/** What a reader sees of a page region, and the node that each part of the text comes from. */
interface VisibleText {
  readonly text: string;
  readonly nodes: readonly Node[];
  readonly starts: readonly number[];
}

function visibleText(root: Element, excludeSelector: string): VisibleText {
  const excluded = new Set<Node>(root.querySelectorAll(excludeSelector));
  const isExcluded = (node: Node) => {
    let place = node.parentNode;
    while (place && place !== root && !excluded.has(place)) place = place.parentNode;
    return place !== root;
  };
  let text = '';
  const nodes: Node[] = [];
  const starts: number[] = [];
  // A filter function would make the walk ten times as slow.
  const walker = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    if (!node.nodeValue || isExcluded(node)) continue;
    nodes.push(node);
    starts.push(text.length);
    // Blocks have line breaks between them, too, and no phrase goes on there.
    const isBetweenBlocks = !node.nodeValue.trim() && node.parentNode?.nodeName !== 'P';
    text += isBetweenBlocks ? node.nodeValue.replaceAll('\n', '\0') : node.nodeValue;
  }
  return { text, nodes, starts };
}

/** Finds the query as a reader sees it: a match may run on through markup. */
export function findTextRanges(
  root: Element,
  query: string,
  { excludeSelector = DEFAULT_EXCLUDED_SELECTOR }: { readonly excludeSelector?: string } = {},
): DocumentTextMatch[] {
  if (query === '' || root.closest(excludeSelector)) return [];
  const { text, nodes, starts } = visibleText(root, excludeSelector);
  let index = 0;
  const placeOf = (position: number) => {
    while (position >= (starts[index + 1] ?? Infinity)) index += 1;
    return { node: nodes[index] ?? root, offset: position - (starts[index] ?? 0) };
  };
  return findTextMatches(text, query).map(({ from, to }) => {
    const first = placeOf(from);
    const last = placeOf(to - 1);
    // Thousands of live ranges would slow down every later change of the page.
    const range = new StaticRange({
      startContainer: first.node,
      startOffset: first.offset,
      endContainer: last.node,
      endOffset: last.offset + 1,
    });
    return { from, to, range };
  });
}

/** The match to go to next, or before with a negative direction; -1 when there are none. */
export function nextSearchIndex(currentIndex: number, matchCount: number, direction = 1): number {
  if (!Number.isInteger(matchCount) || matchCount <= 0) return -1;
  const isMatch = Number.isInteger(currentIndex) && currentIndex >= 0 && currentIndex < matchCount;
  if (!isMatch) return direction < 0 ? matchCount - 1 : 0;
  return (currentIndex + (direction < 0 ? -1 : 1) + matchCount) % matchCount;
}
