import type { EditorState, Line } from '@codemirror/state';
import { publishedLines } from '../../content/markdown/published-lines.js';
import { blockInsertion } from './block-insertion.js';
import type { TextReplacement } from './editing-aids.js';
import { blockEndingAt, previewsAt, sectionAt } from './live-previews.js';
import {
  areBlocksBelowKept,
  areNeighboursKept,
  areSameKinds,
  gapsOfNew,
  type Neighbours,
  neighboursOf,
  publishedWith,
} from './neighbours.js';
import { UNDERLINE, whatStandsAt } from './text-structure.js';

/** What changes above and below a text that is put between the two. */
export interface Room {
  readonly above: TextReplacement;
  readonly below: TextReplacement;
}

/** What such a line says is open before its first word: it may become an item, a rule or a fence. */
const UNDECIDED = /^[\s>|<*+#\d.)=_`~![\]-]*$/;

/** What a word in the same line would break. */
const WORDLESS = /(?:hr|fence|front_matter|image|mdx_lite_component|html)$/;

const insertion = (place: number, insert: string): TextReplacement => ({
  from: place,
  to: place,
  insert,
});

const isGap = (text = ''): boolean => /^[\s>]*$/.test(text);

/** The marks of the quotes that a line stands in, and the blanks before its words. */
function marginOf({ text }: Line): string {
  return /^[\s>]*/.exec(text)?.[0] ?? '';
}

/** A line for a text below a block. */
function lineBelow({ doc }: EditorState, last: Line): Room {
  const margin = marginOf(last);
  const gap = `\n${margin.trimEnd()}`;
  const isTextBelow = last.to < doc.length && !isGap(doc.line(last.number + 1).text);
  return {
    above: insertion(last.to, `${gap}\n${margin}`),
    below: insertion(last.to, isTextBelow ? gap : ''),
  };
}

/** A line for a text above a block. */
function lineAbove(state: EditorState, first: Line): Room {
  const margin = marginOf(first);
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

/** Whether words may stand beside those of a line: between fences, in a tag, and next to an image. */
function takesWords(state: EditorState, { number, from, to }: Line, isBehind: boolean): boolean {
  const section = sectionAt(state, number);
  if (!section) return false;
  const { type, startLine, endLine } = section;
  // At the edge of a document there is no other line to go to.
  if (type === 'image') return isBehind ? to < state.doc.length : from > 0;
  if (type !== 'mdx') return startLine < number && number < endLine;
  const isInTag = startLine < number && number <= startLine + section.openingEndIndex;
  return isBehind ? number < endLine : isInTag;
}

/** A line of its own for a text that would break the block at whose edge it is put. */
export function roomBesideBlock(state: EditorState, place: number, text: string): Room | null {
  const { doc } = state;
  const line = doc.lineAt(place);
  const { number, from, to } = line;
  const isBehind = place === to;
  const isBefore = place <= from + marginOf(line).length;
  if (isGap(line.text) || (!isBehind && !isBefore)) return null;
  // At the edge of a document the cursor may stand at a table that only its preview shows.
  if (previewsAt(state, from).some(({ type }) => type === 'table')) {
    return isBehind ? lineBelow(state, line) : lineAbove(state, line);
  }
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

/** Whether a line goes on a table that is just being written: its rows look alike. */
function isNextRow({ above, below }: Neighbours, text: string): boolean {
  const { lines } = publishedWith({ above, below }, [text]);
  const hasBorder = above.at(-1)?.startsWith('|') ?? false;
  return /table/.test(lines[above.length]?.blocks ?? '') && text.startsWith('|') === hasBorder;
}

/** The blanks that keep a text within the item whose next words stand below it. */
function marginWithin({ doc }: EditorState, neighbours: Neighbours, line: Line, text: string) {
  let { number } = line;
  while (number < doc.lines && isGap(doc.line(number).text)) number += 1;
  const margin = /^\s*/.exec(doc.line(number).text)?.[0] ?? '';
  const isOutside = isGap(line.text) && !areNeighboursKept(neighbours, [''], ['', text, '']);
  return isOutside ? margin : '';
}

/**
 * The empty lines that a text needs to be published as what it is, and those beside it too. Between two
 * paragraphs it may go on one of them, or be one of its own.
 */
export function roomForText(
  state: EditorState,
  place: number,
  text: string,
  { isOwn }: { readonly isOwn: boolean },
): Room | null {
  const line = state.doc.lineAt(place);
  const { number, from, to } = line;
  const [before, behind] = [line.text.slice(0, place - from), line.text.slice(place - from)];
  const written = before + text + behind;
  const isBelowPreview = number > 1 && previewsAt(state, from - 1).length > 0;
  const isBegun = (isBelowPreview && isGap(line.text)) || text === '\n' || !UNDECIDED.test(written);
  const isCode = sectionAt(state, number) !== undefined || /^(?: {4}|\t)/.test(written);
  if (!UNDECIDED.test(line.text) || !isBegun || isCode) return null;

  const neighbours = neighboursOf(state, number);
  if (!isBelowPreview && isNextRow(neighbours, written)) return null;
  const margin = marginWithin(state, neighbours, line, written);
  const lines = (margin + written).split('\n');
  // An empty line that was there already parts what is written on it from the words above.
  const isGoingOn =
    line.text === '' && !publishedWith(neighbours, lines).lines[neighbours.above.length]?.isStart;
  const isJoining = isGoingOn || !areNeighboursKept(neighbours, [''], lines);
  const isApart = isOwn && isGap(line.text) && isJoining;
  const needed = gapsOfNew(neighbours, lines);
  const isGapAbove = needed[0] || (isApart && !isGap(neighbours.above.at(-1)));
  const isGapBelow = needed[1] || (isApart && !isGap(neighbours.below[0]));
  if (!isGapAbove && !isGapBelow && margin === '') return null;
  const gap = marginOf(line).trimEnd();
  return {
    // All of it changes, so that it is undone together with the text.
    above: { from, to: place, insert: `${isGapAbove ? `${gap}\n` : ''}${margin}${before}` },
    below: insertion(to, isGapBelow ? `\n${gap}` : ''),
  };
}

/** An empty line below words that get a marker, where their item or quote would take in the next block. */
export function roomForMarker(state: EditorState, place: number, text: string): Room | null {
  const { from, to, number, text: words } = state.doc.lineAt(place);
  const marked = words.slice(0, place - from) + text;
  if (!UNDECIDED.test(marked) || UNDECIDED.test(words) || sectionAt(state, number)) return null;
  const written = marked + words.slice(place - from);
  if (areBlocksBelowKept(neighboursOf(state, number), words, written)) return null;
  return { above: insertion(place, ''), below: insertion(to, '\n') };
}

/** Lines of their own for several that are put beside words, where these would break a block. */
export function roomForLines(state: EditorState, place: number, text: string): Room | null {
  const line = state.doc.lineAt(place);
  const { number, from } = line;
  const { isLiteral } = whatStandsAt(state, place);
  if (!text.includes('\n') || isGap(line.text) || isLiteral || sectionAt(state, number))
    return null;
  if (place === from && text.endsWith('\n')) {
    const lines = text.slice(0, -1).split('\n');
    const [isGapAbove, isGapBelow] = gapsOfNew(neighboursOf(state, number, number - 1), lines);
    return {
      above: insertion(place, isGapAbove ? '\n' : ''),
      below: insertion(place, isGapBelow ? '\n' : ''),
    };
  }
  const blocks = publishedLines(text).blocks.filter(Boolean);
  const [isBlockFirst, isBlockLast] = [blocks[0], blocks.at(-1)].map(
    (name) => name !== 'paragraph',
  );
  const nothing = { text: '', cursorOffset: 0 };
  const { text: gaps, cursorOffset } = blockInsertion(state, { from: place, to: place }, nothing);
  const [ownAbove = '', ownBelow = ''] = [/^\n*/, /\n*$/].map((own) => own.exec(text)?.[0]);
  return {
    above: insertion(place, isBlockFirst ? gaps.slice(ownAbove.length, cursorOffset) : ''),
    below: insertion(place, isBlockLast ? gaps.slice(cursorOffset + ownBelow.length) : ''),
  };
}
