import type { EditorState } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import type { TextRange } from '../../../types/source-lines.js';
import { markedWordsAt, marksOf } from '../inline/marked-words.js';
import { meantStretch } from '../markers/whole-lines.js';
import { isHeading, isQuote, type Marker, type Place, whatStandsAt } from '../text-structure.js';

/** Whether lines are more than one text that goes on: between them is a gap, or an item begins. */
const IS_SEVERAL = /\n[ \t>]*(?:\n|(?:[-*+]|\d+[.)])\s)/;

/** A stretch without the margin of its lines: the marks and blanks before a place in the first one. */
export function textAtMargin(state: EditorState, { from, to }: TextRange, margin = from): string {
  const before = state.sliceDoc(state.doc.lineAt(from).from, margin).replace(/[^\s>]/g, ' ');
  const [first = '', ...others] = state.sliceDoc(from, to).split('\n');
  const lines = others.map((line) => {
    let column = 0;
    while (column < before.length && line[column] === before[column]) column += 1;
    return line.slice(column);
  });
  return [first, ...lines].join('\n');
}

/** The marks of bold words, code and links that a stretch begins or ends among. */
function missingMarks(state: EditorState, { from, to }: TextRange) {
  const opening = markedWordsAt(state, from)
    .filter((words) => words.wordsFrom <= from && from < words.wordsTo && words.to <= to)
    .map((words) => marksOf(state, words).opening);
  const closing = markedWordsAt(state, to)
    .filter((words) => from <= words.from && words.wordsFrom < to && to <= words.wordsTo)
    .map((words) => marksOf(state, words).closing);
  return { opening: opening.reverse().join(''), closing: closing.join('') };
}

/** What stands before the first words of a stretch and goes along: the marks of whole blocks. */
function markerOf({ line, markers, wordsFrom }: Place, { from, to }: TextRange, text: string) {
  if (from > wordsFrom || !text.includes('\n')) return undefined;
  const isSeveral = IS_SEVERAL.test(text) || text.endsWith('\n');
  const isWhole = ({ block }: Marker) => line.from <= block.from && block.to <= to;
  // What was only a part of a quote is none by itself.
  const inner = markers.findLast(({ block }) => isHeading(block) || (isSeveral && !isQuote(block)));
  return (isSeveral && markers.find(isWhole)) || inner;
}

/**
 * A stretch as a text by itself: its lines have lost the margin that they stood in, whole blocks have their
 * marks, and so have the words that it parts.
 */
export function textByItself(state: EditorState, stretch: TextRange): string {
  const { from, to: end } = meantStretch(state, stretch);
  const [place, last] = [whatStandsAt(state, from), whatStandsAt(state, end)];
  // A marker below goes with its own words.
  const to = from < last.line.from && end <= last.wordsFrom ? last.line.from : end;
  const text = state.sliceDoc(from, to);
  if (place.isLiteral) return text;
  const { opening, closing } = missingMarks(state, { from, to });
  const marker = markerOf(place, { from, to }, text);
  if (marker) return textAtMargin(state, { from: marker.from, to }) + closing;
  const own = place.markers.findLast(({ block }) => !isQuote(block));
  const start = text.includes('\n') ? Math.max(from, place.wordsFrom) : from;
  return opening + textAtMargin(state, { from: start, to }, own?.from ?? start) + closing;
}

export const copiedLinesAreWhole = EditorView.clipboardOutputFilter.of((text, state) => {
  const { ranges, main } = state.selection;
  return ranges.length > 1 || main.empty ? text : textByItself(state, main);
});
