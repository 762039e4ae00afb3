import type { EditorState, Line, TransactionSpec } from '@codemirror/state';
import type { TextRange } from '../../../types/source-lines.js';
import { previewsAt } from '../previews/live-previews.js';
import type { TextReplacement } from '../text-changes.js';
import { isGap, whatStandsAt } from '../text-structure.js';
import { areKept, neighboursOf, publishedWith } from './neighbours.js';

/** The lines that an edit touches, and what it makes of them. */
interface EditedLines {
  readonly first: Line;
  readonly last: Line;
  readonly before: readonly string[];
  readonly after: readonly string[];
}

export function editedLines(
  { doc }: EditorState,
  { from, to, insert }: TextReplacement,
): EditedLines {
  const [first, last] = [doc.lineAt(from), doc.lineAt(to)];
  const before = doc.sliceString(first.from, last.to);
  const after = before.slice(0, from - first.from) + insert + before.slice(to - first.from);
  return { first, last, before: before.split('\n'), after: after.split('\n') };
}

/** Whether blanks or line breaks may go: all words are published as before, and all blocks stay apart. */
function isSpare(state: EditorState, { from, to }: TextRange): boolean {
  const { first, last, before, after } = editedLines(state, { from, to, insert: '' });
  const neighbours = neighboursOf(state, first.number, last.number);
  const was = publishedWith(neighbours, before);
  const is = publishedWith(neighbours, after);
  // The joined line is what the upper one was, if that had words.
  const isJoined = from > first.from && before.length > after.length;
  const lost = isJoined ? neighbours.above.length + before.length - 1 : -1;
  if (was.lines[lost]?.blocks === 'image') return false;
  const kept = was.lines.filter((_, line) => line !== lost);
  return was.words === is.words && areKept(kept, is.lines);
}

/** What stands between the words above a line break and those below it. */
function wholeGap(state: EditorState, { from, to }: TextRange): TextRange {
  const { doc } = state;
  let [above, below] = [doc.lineAt(from), doc.lineAt(to)];
  while (above.number > 1 && above.text.trim() === '') above = doc.line(above.number - 1);
  while (below.number < doc.lines && below.text.trim() === '') below = doc.line(below.number + 1);
  return { from: above.to, to: whatStandsAt(state, below.from).wordsFrom };
}

/**
 * What a key does in place of taking a line break that keeps blocks apart: in an empty line the cursor
 * goes on, and beside words these are joined, unless that would break a fence or a rule.
 */
function joined(state: EditorState, taken: TextRange): TransactionSpec | null {
  const { head } = state.selection.main;
  if (state.doc.lineAt(head).text.trim() === '') {
    const anchor = head === taken.to ? taken.from : taken.to;
    return previewsAt(state, anchor).length > 0 ? null : { selection: { anchor } };
  }
  const gap = wholeGap(state, taken);
  return isSpare(state, gap) ? { changes: gap, selection: { anchor: gap.from } } : null;
}

/** What a key means that takes blanks or a line break; null where it takes no more than it may. */
export function meantByKey(state: EditorState, taken: TextRange): TransactionSpec | null {
  const line = state.doc.lineAt(taken.from);
  const isMargin = isGap(line.text.slice(0, taken.from - line.from));
  const isInLine = taken.to <= line.to;
  const isFree = !isMargin || whatStandsAt(state, line.from).containers.length === 0;
  if ((isInLine && isFree) || isSpare(state, taken)) return null;
  if (!isInLine) return joined(state, taken) ?? {};
  // Blanks before the words keep these in their item.
  const isBehind = state.selection.main.head === taken.to && line.from > 0;
  return (isBehind && joined(state, { from: line.from - 1, to: taken.to })) || {};
}
