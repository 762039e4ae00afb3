import type { EditorState } from '@codemirror/state';
import { publishedLines } from '../../../content/markdown/published-lines.js';
import { marginOf } from '../margins.js';
import { isImageLine } from '../previews/live-blocks.js';
import { sectionAt } from '../previews/live-previews.js';
import { isGap } from '../text-structure.js';

/** The lines around a place that decide with those in it how all of them are published. */
export interface Neighbours {
  readonly above: readonly string[];
  readonly below: readonly string[];
}

const BULLET = /^[-*+]\s+\S/;
const NUMBERED = /^\d{1,9}[.)]\s+\S/;

/** Whether a line can be read without those above it. */
function startsBlock(state: EditorState, number: number): boolean {
  const { doc } = state;
  const { text } = doc.line(number);
  const above = number > 1 ? doc.line(number - 1).text : '';
  const section = sectionAt(state, number);
  if (/^(?:\s|$)/.test(text) || (section && section.startLine < number)) return false;
  if (above.trim() === '' || BULLET.test(text)) return true;
  // Below an item and what belongs to it any number goes on with the list.
  return NUMBERED.test(text) && (NUMBERED.test(above) || /^\s/.test(above));
}

/** Of the lines from `first` to `last`. */
export function neighboursOf(state: EditorState, first: number, last = first): Neighbours {
  const { doc } = state;
  let top = first - 1;
  while (top > 1 && !startsBlock(state, top)) {
    const start = sectionAt(state, top)?.startLine ?? top;
    top = start < top ? start : top - 1;
  }
  let bottom = last;
  while (bottom < doc.lines && isGap(doc.line(bottom + 1).text)) bottom += 1;
  if (bottom < doc.lines) bottom += 1;
  while (bottom < doc.lines && !startsBlock(state, bottom + 1)) bottom += 1;
  const linesOf = (from: number, to: number) =>
    from > to ? [] : doc.sliceString(doc.line(from).from, doc.line(to).to).split('\n');
  return {
    // Only at the very start of a document a rule begins its frontmatter.
    above: [...(top > 1 ? [''] : []), ...linesOf(Math.max(1, top), first - 1)],
    below: linesOf(last + 1, bottom),
  };
}

interface PublishedLine {
  /** From the outside in; empty for a gap. */
  readonly blocks: string;
  /** Whether the innermost one begins there. */
  readonly isStart: boolean;
}

/** Which lines other programs take for HTML: an image tag takes in all that stand right below it. */
function areOfTags(blocks: readonly string[]): readonly boolean[] {
  let open: string | null = null;
  return blocks.map((names) => {
    const containers = names.replace(/\S+$/, '');
    if (names === '' || containers !== open) open = null;
    const isTag = names.endsWith('_html');
    if (isTag) open = containers;
    return open !== null && !isTag;
  });
}

/** How lines are published together with their neighbours. */
export function publishedWith(
  { above, below }: Neighbours,
  between: readonly string[],
): { readonly lines: readonly PublishedLine[]; readonly words: string } {
  // What would take in all that follows takes in the last line.
  const texts = [...above, ...between, ...below, '', 'end'];
  const { blocks, starts, words } = publishedLines(texts.join('\n'));
  const areTaken = areOfTags(blocks);
  const lines = texts.map((text, line) => {
    if (areTaken[line]) return { blocks: 'tag', isStart: false };
    const isStart = starts[line] ?? false;
    const isAlone = isStart && (!blocks[line + 1] || starts[line + 1]);
    return { blocks: isAlone && isImageLine(text) ? 'image' : (blocks[line] ?? ''), isStart };
  });
  return { lines, words };
}

const withoutGaps = (lines: readonly PublishedLine[]) =>
  lines.filter(({ blocks }) => blocks !== '');

/** Whether lines are published in the same kinds of blocks, whatever gaps stand between them. */
export function areSameKinds(
  one: readonly PublishedLine[],
  other: readonly PublishedLine[],
): boolean {
  const [kinds, otherKinds] = [one, other].map((lines) =>
    withoutGaps(lines)
      .map(({ blocks }) => blocks)
      .join(),
  );
  return kinds === otherKinds;
}

/** Whether lines are published as before, and none has become part of the block above it. */
export function areKept(
  before: readonly PublishedLine[],
  after: readonly PublishedLine[],
): boolean {
  const now = withoutGaps(after);
  return (
    areSameKinds(before, after) &&
    withoutGaps(before).every(({ isStart }, line) => !isStart || now[line]?.isStart)
  );
}

/** Whether all blocks below begin as before when a line has changed; what went on in it goes along. */
export function areBlocksBelowKept({ below }: Neighbours, line: string, changed: string): boolean {
  const [was = [], is = []] = [line, changed].map((text) =>
    publishedWith({ above: [], below }, [text]).lines.slice(1),
  );
  return was.every(({ blocks, isStart }, index) => !isStart || is[index]?.blocks === blocks);
}

/** Whether all neighbours are published as before when other lines come between them. */
export function areNeighboursKept(
  neighbours: Neighbours,
  before: readonly string[],
  after: readonly string[],
): boolean {
  const published = (between: readonly string[]) =>
    publishedWith(neighbours, between).lines.toSpliced(neighbours.above.length, between.length);
  return areKept(published(before), published(after));
}

/** Whether lines get an empty one above them, and one below. */
type Gaps = readonly [isAbove: boolean, isBelow: boolean];

const FEWEST_FIRST: readonly Gaps[] = [
  [false, false],
  [false, true],
  [true, false],
  [true, true],
];

function withGaps(lines: readonly string[], [isAbove, isBelow]: Gaps): readonly string[] {
  // Without its marks a gap would end the quote.
  const gap = marginOf(lines[0]).trimEnd();
  return [...(isAbove ? [gap] : []), ...lines, ...(isBelow ? [gap] : [])];
}

/** The gaps that new lines need so that they, and their neighbours, are published as what they are. */
export function gapsOfNew(
  neighbours: Neighbours,
  lines: readonly string[],
  areSame = areSameKinds,
): Gaps {
  const published = (gaps: Gaps) => publishedWith(neighbours, withGaps(lines, gaps)).lines;
  const meant = published([true, true]);
  return FEWEST_FIRST.find((gaps) => areSame(meant, published(gaps))) ?? [true, true];
}

/** The gaps that changed lines need so that their neighbours are published as before. */
export function gapsOfChanged(
  neighbours: Neighbours,
  before: readonly string[],
  after: readonly string[],
): Gaps {
  const isKept = (gaps: Gaps) => areNeighboursKept(neighbours, before, withGaps(after, gaps));
  return FEWEST_FIRST.find(isKept) ?? [false, false];
}
