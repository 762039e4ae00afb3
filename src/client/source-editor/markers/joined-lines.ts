import type { EditorState, Line, TransactionSpec } from '@codemirror/state';
import type { SyntaxNode } from '@lezer/common';
import {
  belongingsAt,
  columnBehind,
  countedAnew,
  lastListOf,
  neighbourOf,
  numberOf,
} from '../items/list-items.js';
import type { TextReplacement } from '../text-changes.js';
import { isGap, isHeading, isItem, isQuote, type Place, whatStandsAt } from '../text-structure.js';

/**
 * Counts the items below one whose words go up. In "1. a (1. b (1. c), 2. d)" b is joined to a: c comes to
 * stand before d, which goes on counting from there.
 */
function countedBehind(
  state: EditorState,
  { containers }: Place,
  item: SyntaxNode,
): TextReplacement[] {
  const around = containers.findLast(isItem);
  const isNested = around !== undefined && around.from < item.from && item.from < around.to;
  const list = isNested ? lastListOf(item) : null;
  const last = list?.name === item.parent?.name ? list?.lastChild : null;
  const number = numberOf(state, item);
  const next = neighbourOf(item, 'nextSibling');
  return countedAnew(state, next, number, last ? numberOf(state, last) : number - 1);
}

/** Brings the words that a place begins to the end of a line above. */
function joined(state: EditorState, line: Line, place: Place): TransactionSpec {
  const published = / {2,}$/.exec(line.text)?.[0] ?? '';
  const from = line.to - published.length;
  const marker = place.markers.at(-1);
  const item = marker && isItem(marker.block) ? marker.block : null;
  // The words of one paragraph stay apart.
  const isParagraph = !marker && place.line.number === line.number + 1;
  const insert = isParagraph && place.wordsFrom < place.line.to ? ' ' : '';
  // What stands below a heading is none of its words.
  const below = place.line.to + 1;
  const isHeadingAbove = marker && isHeading(marker.block) && below < state.doc.length;
  const gap = isHeadingAbove && !isGap(state.doc.lineAt(below).text) ? '\n' : '';
  const above = whatStandsAt(state, line.to);
  return {
    changes: [
      { from, to: place.wordsFrom, insert },
      ...(item ? belongingsAt(state, item, (now) => columnBehind(state, above, item, now)) : []),
      ...(item ? countedBehind(state, above, item) : []),
      { from: place.line.to, insert: gap },
    ],
    selection: { anchor: from + insert.length },
    scrollIntoView: true,
  };
}

/** Brings the words of the line below to the end of one; null where only a line break is between them. */
export function joinedLines(state: EditorState, line: Line): TransactionSpec | null {
  const { doc } = state;
  if (line.to === doc.length || line.text.trim() === '') return null;
  let next = doc.line(line.number + 1);
  // In a quote, too, an empty line that keeps texts apart goes with the joining of these.
  while (next.text.includes('>') && isGap(next.text) && next.to < doc.length) {
    next = doc.line(next.number + 1);
  }
  const below = whatStandsAt(state, next.from);
  const isPlain = below.wordsFrom === below.line.from && !line.text.endsWith('  ');
  const isLiteral = below.isLiteral || whatStandsAt(state, line.to).isLiteral;
  return isPlain || isLiteral ? null : joined(state, line, below);
}

/** Brings the words that a place begins to those above, where both belong to one item or quote. */
export function joinedAbove(state: EditorState, place: Place): TransactionSpec | null {
  const { line, markers, containers } = place;
  const quote = markers.at(-1)?.block;
  if (line.number === 1 || (quote && (!isQuote(quote) || quote.from >= line.from))) return null;
  const next = state.doc.line(line.number - 1);
  // Outside of items and quotes the blanks before a text are no more than that.
  const isIndented = containers.length === 0 && /^\s+\S/.test(line.text);
  if (!isGap(next.text)) return isIndented ? null : joinedLines(state, next);
  let above = next;
  while (isGap(above.text) && above.number > 1) above = state.doc.line(above.number - 1);
  const isOther = containers.length === 0 || whatStandsAt(state, above.to).isLiteral;
  return isOther ? null : joined(state, above, place);
}
