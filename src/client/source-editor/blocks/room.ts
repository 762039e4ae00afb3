import type { EditorState, Line } from '@codemirror/state';
import { publishedLines } from '../../../content/markdown/published-lines.js';
import { marginAt, marginOf } from '../margins.js';
import { previewsAt, sectionAt } from '../previews/live-previews.js';
import type { TextReplacement } from '../text-changes.js';
import { isGap, isQuote, whatStandsAt } from '../text-structure.js';
import { blockInsertion } from './block-insertion.js';
import {
  areBlocksBelowKept,
  areKept,
  areNeighboursKept,
  areSameKinds,
  gapsOfNew,
  type Neighbours,
  neighboursOf,
  publishedWith,
} from './neighbours.js';

/** What changes above and below a text that is put between the two. */
export interface Room {
  readonly above: TextReplacement;
  readonly below: TextReplacement;
}

/** What such a line says is open before its first word: it may become an item, a rule or a fence. */
const UNDECIDED = /^[\s>|<*+#\d.)=_`~![\]-]*$/;

export const insertion = (place: number, insert: string): TextReplacement => ({
  from: place,
  to: place,
  insert,
});

/** Whether a line goes on a table that is just being written: its rows look alike. */
function isNextRow({ above, below }: Neighbours, text: string): boolean {
  const { lines } = publishedWith({ above, below }, [text]);
  const hasBorder = above.at(-1)?.startsWith('|') ?? false;
  return /table/.test(lines[above.length]?.blocks ?? '') && text.startsWith('|') === hasBorder;
}

/** The blanks that keep a text within the item whose next words stand below it. */
function marginWithin(neighbours: Neighbours, text: string): string {
  const next = neighbours.below.find((line) => !isGap(line)) ?? '';
  const isOutside = !areNeighboursKept(neighbours, [''], ['', ...text.split('\n'), '']);
  return isOutside ? (/^\s*/.exec(next)?.[0] ?? '') : '';
}

/** Whether what is written on an empty line would go on the words above, or take in those below. */
function joinsOthers(neighbours: Neighbours, { text }: Line, written: readonly string[]): boolean {
  const { isStart, blocks } =
    publishedWith(neighbours, written).lines[neighbours.above.length] ?? {};
  // What comes below a heading would go on with the next text.
  if (blocks?.endsWith('heading')) return true;
  // Blanks are there to go on within an item.
  const goesOn = /^\s+(?![\s>])/.test(text);
  return (!isStart && !goesOn) || !areNeighboursKept(neighbours, [''], written);
}

/**
 * The empty lines that a text needs to be published as what it is, and those beside it too. Where the line
 * was there already, it is no part of another paragraph either.
 */
export function roomForText(
  state: EditorState,
  place: number,
  text: string,
  { isOwn }: { readonly isOwn: boolean },
): Room | null {
  const line = state.doc.lineAt(place);
  const { number, from, to } = line;
  if (!UNDECIDED.test(line.text)) return null;
  const before = line.text.slice(0, place - from);
  const written = before + text + line.text.slice(place - from);
  const isBelowPreview = number > 1 && previewsAt(state, from - 1).length > 0;
  const isBegun = (isBelowPreview && isGap(line.text)) || text === '\n' || !UNDECIDED.test(written);
  const isCode = sectionAt(state, number) !== undefined || /^(?: {4}|\t)/.test(written);
  if (!isBegun || isCode) return null;

  const neighbours = neighboursOf(state, number);
  // Below a table that is drawn, only a border tells a row from a text.
  if (isNextRow(neighbours, written) && (!isBelowPreview || written.startsWith('|'))) {
    const isGapBelow = isBelowPreview && !isGap(neighbours.below[0]);
    return isGapBelow ? { above: insertion(place, ''), below: insertion(to, '\n') } : null;
  }
  const margin = isOwn || isGap(line.text) ? marginWithin(neighbours, written) : '';
  const lines = (margin + written).split('\n');
  const [isGapAbove, isGapBelow] =
    isOwn && joinsOthers(neighbours, line, lines)
      ? [!isGap(neighbours.above.at(-1)), !isGap(lines.at(-1)) && !isGap(neighbours.below[0])]
      : gapsOfNew(neighbours, lines);
  if (!isGapAbove && !isGapBelow && margin === '') return null;
  const gap = marginOf(line.text).trimEnd();
  return {
    // All of it changes, so that it is undone together with the text.
    above: { from, to: place, insert: `${isGapAbove ? `${gap}\n` : ''}${margin}${before}` },
    below: insertion(to, isGapBelow ? `\n${gap}` : ''),
  };
}

/** Where a text is written: the blanks that keep a line in its item are no place for words, nor is its marker. */
export function placeOfWords(state: EditorState, place: number, text: string): number {
  const { line, markers, wordsFrom, isLiteral } = whatStandsAt(state, place);
  const [marker] = markers;
  // Where lines have gone the cursor is before the next one.
  if (marker && !isLiteral && place <= marker.from && /^\p{L}/u.test(text)) return wordsFrom;
  if (place >= line.from + line.text.search(/\S|$/)) return place;
  const margin = marginAt(state, place);
  return line.text.startsWith(margin) ? Math.max(place, line.from + margin.length) : place;
}

/** An empty line below words that get a marker, where their item or quote would take in the next block. */
export function roomForMarker(state: EditorState, place: number, text: string): Room | null {
  const { from, to, number, text: words } = state.doc.lineAt(place);
  const marked = words.slice(0, place - from) + text;
  if (!UNDECIDED.test(marked) || UNDECIDED.test(words) || sectionAt(state, number)) return null;
  // A fence is there to take in the lines below.
  if (/`{3}|~{3}/.test(marked)) return null;
  const written = marked + words.slice(place - from);
  if (areBlocksBelowKept(neighboursOf(state, number), words, written)) return null;
  return { above: insertion(place, ''), below: insertion(to, '\n') };
}

/** Lines of their own for several that are put beside words, where these would break a block. */
export function roomForLines(state: EditorState, place: number, text: string): Room | null {
  const line = state.doc.lineAt(place);
  const { number, from } = line;
  const { isLiteral, markers } = whatStandsAt(state, place);
  if (!text.includes('\n') || isGap(line.text) || isLiteral || sectionAt(state, number))
    return null;
  if (place === from && text.endsWith('\n')) {
    const lines = text.slice(0, -1).split('\n');
    const neighbours = neighboursOf(state, number, number - 1);
    // Within a paragraph they are some more of its lines.
    const isWithin = markers.every(({ block }) => isQuote(block));
    const areSame = isWithin ? areSameKinds : areKept;
    const [isGapAbove, isGapBelow] = gapsOfNew(neighbours, lines, areSame);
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
  const [ownAbove = '', ownBelow = ''] = [/^[\s>]*\n/, /\n*$/].map((own) => own.exec(text)?.[0]);
  // The last ones are there already, with their marks.
  const linesAbove = gaps.slice(0, cursorOffset).split('\n');
  const missing = linesAbove.slice(
    0,
    Math.max(0, linesAbove.length + 1 - ownAbove.split('\n').length),
  );
  return {
    above: insertion(place, isBlockFirst ? missing.join('\n') : ''),
    below: insertion(place, isBlockLast ? gaps.slice(cursorOffset + ownBelow.length) : ''),
  };
}
