import type { TextRange } from '../src/types/source-lines.js';

const DEFAULT_MATCH_LIMIT = 5000;

const DEFAULT_EXCLUDED_SELECTOR =
  '.source-line-gutter, [hidden], [aria-hidden="true"], script, style';

/** Every place where a text holds the query as it is typed, whatever its case. */
export function findTextMatches(
  text: string,
  query: string,
  { limit = DEFAULT_MATCH_LIMIT }: { readonly limit?: number } = {},
): TextRange[] {
  const matches: TextRange[] = [];
  if (query === '') return matches;
  const pattern = new RegExp(query.replace(/[.*+?^${}()|[\]\\]/g, String.raw`\$&`), 'giu');
  while (matches.length < limit) {
    const match = pattern.exec(text);
    if (!match) break;
    matches.push({ from: match.index, to: pattern.lastIndex });
  }
  return matches;
}

/** A match in the joined text of a page region, and the nodes that it covers. */
export interface DocumentTextMatch extends TextRange {
  readonly range: StaticRange;
}

/** The text nodes that a reader sees, in order. */
function visibleTextNodes(root: Element, excludeSelector: string): Text[] {
  if (root.closest(excludeSelector)) return [];
  const excluded = new Set<Node>(root.querySelectorAll(excludeSelector));
  const isExcluded = (node: Node) => {
    let place = node.parentNode;
    while (place && place !== root && !excluded.has(place)) place = place.parentNode;
    return place !== root;
  };
  const nodes: Text[] = [];
  // A filter function of its own would make the walk ten times as slow.
  const walker = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    if (node instanceof Text && node.length > 0 && !isExcluded(node)) nodes.push(node);
  }
  return nodes;
}

/** Finds the query as a reader sees it: a match may run on through markup. */
export function findTextRanges(
  root: Element,
  query: string,
  { excludeSelector = DEFAULT_EXCLUDED_SELECTOR }: { readonly excludeSelector?: string } = {},
): DocumentTextMatch[] {
  if (query === '') return [];
  let length = 0;
  const stretches = visibleTextNodes(root, excludeSelector).map((node) => {
    const start = length;
    length += node.length;
    return { node, start, end: length };
  });
  const text = stretches.map(({ node }) => node.data).join('');

  let index = 0;
  const stretchAt = (position: number) => {
    while (position >= (stretches[index]?.end ?? Infinity)) index += 1;
    return stretches[index];
  };
  return findTextMatches(text, query).flatMap(({ from, to }) => {
    const first = stretchAt(from);
    const last = stretchAt(to - 1);
    if (!first || !last) return [];
    // Thousands of live ranges would slow down every later change of the page.
    const range = new StaticRange({
      startContainer: first.node,
      startOffset: from - first.start,
      endContainer: last.node,
      endOffset: to - last.start,
    });
    return [{ from, to, range }];
  });
}

/** The match to go to next, or before with a negative direction; -1 when there are none. */
export function nextSearchIndex(currentIndex: number, matchCount: number, direction = 1): number {
  if (!Number.isInteger(matchCount) || matchCount <= 0) return -1;
  const isMatch = Number.isInteger(currentIndex) && currentIndex >= 0 && currentIndex < matchCount;
  if (!isMatch) return direction < 0 ? matchCount - 1 : 0;
  return (currentIndex + (direction < 0 ? -1 : 1) + matchCount) % matchCount;
}
