import type { EditorState } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import type { TextRange } from '../../../types/source-lines.js';
import { markedWordsAt, marksOf } from '../inline/marked-words.js';
import { fencesAround } from '../markers/code-lines.js';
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
 * A stretch that begins in code: what stands below goes along with both fences or with none. Of the lines
 * "```sh", "abc", "```" and "d", all from "c" on is copied as "```sh", "c", "```" and "d".
 */
function textFromCode(state: EditorState, { from, to }: TextRange): string {
  const { opening, closing } = fencesAround(state, from);
  const line = state.doc.lineAt(from);
  const isWithin = to <= line.to || !closing || to < closing.to;
  if (!opening || (from > opening.from && isWithin)) return state.sliceDoc(from, to);
  if (closing && from >= closing.from) return textWithMarks(state, { from: line.to + 1, to });
  const [fence = '', ...lines] = textAtMargin(state, { from: opening.from, to }).split('\n');
  const skipped = line.number - state.doc.lineAt(opening.from).number;
  if (skipped === 0) return [fence, ...lines].join('\n');
  const [first = '', ...others] = lines.slice(skipped - 1);
  return [fence, first.slice(Math.max(0, first.length - (line.to - from))), ...others].join('\n');
}

/** What closes the code that a copied text ends in. */
function missingFence(state: EditorState, { from, to }: TextRange, text: string): string {
  const { opening, closing } = fencesAround(state, to);
  const isClosed = closing !== undefined && to >= closing.to;
  if (!opening || from > opening.from || to < opening.to || isClosed) return '';
  const linesBelow = state.doc.lineAt(to).number - state.doc.lineAt(opening.from).number;
  const fence = state.sliceDoc(opening.from, opening.to);
  const lines = text.split('\n');
  const [margin = ''] = lines[lines.length - 1 - linesBelow]?.split(fence, 1) ?? [];
  const line = margin.replace(/[^\s>]/g, ' ') + fence;
  return text.endsWith('\n') ? `${line}\n` : `\n${line}`;
}

/**
 * A stretch as a text by itself: its lines have lost the margin that they stood in, whole blocks have their
 * marks, and so have the words that it parts.
 */
export function textByItself(state: EditorState, stretch: TextRange): string {
  const { from, to: end } = meantStretch(state, stretch);
  const last = whatStandsAt(state, end);
  // A marker below goes with its own words.
  const to = from < last.line.from && end <= last.wordsFrom ? last.line.from : end;
  const text = textWithMarks(state, { from, to });
  return text + missingFence(state, { from, to }, text);
}

function textWithMarks(state: EditorState, { from, to }: TextRange): string {
  const place = whatStandsAt(state, from);
  if (place.isLiteral) return textFromCode(state, { from, to });
  const text = state.sliceDoc(from, to);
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
