import type { EditorState, Line } from '@codemirror/state';
import { marginOf } from '../margins.js';
import { isImageLine } from '../previews/live-blocks.js';
import { blockEndingAt, previewsAt, sectionAt } from '../previews/live-previews.js';
import type { TextReplacement } from '../text-changes.js';
import { isGap, UNDERLINE } from '../text-structure.js';
import {
  areSameKinds,
  gapsOfChanged,
  gapsOfNew,
  neighboursOf,
  publishedWith,
} from './neighbours.js';
import { insertion, type Room } from './room.js';

/** What a word in the same line would break. */
const WORDLESS = /(?:hr|fence|front_matter|image|mdx_lite_component|html)$/;

/** A line for a text below a block. */
function lineBelow({ doc }: EditorState, last: Line): Room {
  const margin = marginOf(last.text);
  const gap = `\n${margin.trimEnd()}`;
  const isTextBelow = last.to < doc.length && !isGap(doc.line(last.number + 1).text);
  return {
    above: insertion(last.to, `${gap}\n${margin}`),
    below: insertion(last.to, isTextBelow ? gap : ''),
  };
}

/** A line for a text above a block. */
function lineAbove(state: EditorState, first: Line): Room {
  const margin = marginOf(first.text);
  const { above, below } = neighboursOf(state, first.number);
  const [, isGapBelow] = gapsOfNew({ above, below: [first.text, ...below] }, [`${margin}a`]);
  return {
    above: insertion(first.from, margin),
    below: insertion(first.from, `\n${isGapBelow ? `${margin.trimEnd()}\n` : ''}`),
  };
}

/** The frontmatter that begins in a line, where it has an end. */
function frontmatterEnd(state: EditorState, { number }: Line): Line | null {
  const section = sectionAt(state, number);
  const isStart = section?.type === 'frontmatter' && section.startLine === number;
  return isStart && blockEndingAt(state, section.endLine) ? state.doc.line(section.endLine) : null;
}

/** Whether a line ends a table that shows as text while it is new; behind the last border nothing is published. */
function isTableEnd(state: EditorState, { number, text }: Line): boolean {
  const section = sectionAt(state, number);
  return section?.type === 'table' && section.endLine === number && /\|\s*$/.test(text);
}

/** Whether words may stand beside those of a line: between fences, in a tag, and next to an image. */
function takesWords(state: EditorState, { number, from, to }: Line, isBehind: boolean): boolean {
  const section = sectionAt(state, number);
  if (!section) return false;
  const { type, startLine, endLine } = section;
  // At the edge of a document there is no other line to go to.
  if (type === 'image') return isBehind ? to < state.doc.length : from > 0;
  // Code without an end may get it there.
  if (type !== 'mdx') return startLine < number && blockEndingAt(state, number) === null;
  const isInTag = startLine < number && number <= startLine + section.openingEndIndex;
  return isBehind ? number < endLine : isInTag;
}

/** The empty line that keeps words below a line apart from the image tag that takes its place. */
export function gapBelowImage(state: EditorState, line: Line, tag: string): TextReplacement[] {
  if (!isImageLine(tag)) return [];
  const neighbours = neighboursOf(state, line.number);
  const [, isGapBelow] = gapsOfChanged(neighbours, [line.text], [tag]);
  return isGapBelow ? [insertion(line.to, '\n')] : [];
}

/** A line of its own for a text that would break the block at whose edge it is put. */
export function roomBesideBlock(state: EditorState, place: number, text: string): Room | null {
  const { doc } = state;
  const line = doc.lineAt(place);
  const { number, from, to } = line;
  const isBehind = place === to;
  const isBefore = place <= from + marginOf(line.text).length;
  if (isGap(line.text) || (!isBehind && !isBefore)) return null;
  // At the edge of a document the cursor may stand at a table that only its preview shows.
  if (previewsAt(state, from).some(({ type }) => type === 'table')) {
    return isBehind ? lineBelow(state, line) : lineAbove(state, line);
  }
  if (isBehind && !/^[|\n]/.test(text) && isTableEnd(state, line)) return lineBelow(state, line);
  if (takesWords(state, line, isBehind)) return null;

  const neighbours = neighboursOf(state, number);
  const before = publishedWith(neighbours, [line.text]);
  const column = place - from;
  const written = line.text.slice(0, column) + text + line.text.slice(column);
  const after = publishedWith(neighbours, written.split('\n'));
  // Marks that are broken become words.
  const hasNewWords = after.words.length > before.words.length + text.length;
  if (areSameKinds(before.lines, after.lines) && !hasNewWords) return null;
  const block = before.lines[neighbours.above.length]?.blocks ?? '';
  const underline = block.endsWith('heading')
    ? [line, doc.line(Math.min(number + 1, doc.lines))].find((each) => UNDERLINE.test(each.text))
    : undefined;
  if (!underline && !WORDLESS.test(block)) return null;
  const last = underline ?? frontmatterEnd(state, line) ?? (isBehind ? line : null);
  return last ? lineBelow(state, last) : lineAbove(state, line);
}
