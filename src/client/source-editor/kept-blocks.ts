import {
  EditorState,
  type Extension,
  type Line,
  Transaction,
  type TransactionSpec,
} from '@codemirror/state';
import type { TextRange } from '../../types/source-lines.js';
import { replacementsOf, type TextReplacement } from './editing-aids.js';
import { changesWords } from './key-owner.js';
import { blockEndingAt, previewsAt, sectionAt } from './live-previews.js';
import { areKept, gapsOfChanged, neighboursOf, publishedWith } from './neighbours.js';
import { whatStandsAt } from './text-structure.js';

/** The lines that an edit touches, and what it makes of them. */
interface EditedLines {
  readonly first: Line;
  readonly last: Line;
  readonly before: readonly string[];
  readonly after: readonly string[];
}

function editedLines({ doc }: EditorState, { from, to, insert }: TextReplacement): EditedLines {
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

/** The fences and tags of blocks that an edit reaches into, or out of, with their line breaks. */
function fencesPassed(state: EditorState, { from, to }: TextRange): readonly TextRange[] {
  const { doc } = state;
  const [start, end] = [doc.lineAt(from), doc.lineAt(to)];
  const [upper, lower] = [start, end].map(({ number }) => sectionAt(state, number));
  if (upper === lower) return [];
  const fences: TextRange[] = [];
  if (upper && from > doc.line(upper.startLine).from && blockEndingAt(state, upper.endLine)) {
    const closing = doc.line(upper.endLine);
    fences.push({ from: closing.from - 1, to: closing.to + 1 });
  }
  const opening = lower && doc.line(lower.startLine);
  const isReached = opening && (to > opening.from || from > start.from);
  if (isReached && to < doc.line(lower.endLine).to) {
    const tagLines = lower.type === 'mdx' ? lower.openingEndIndex : 0;
    fences.push({ from: opening.from - 1, to: doc.line(lower.startLine + tagLines).to + 1 });
  }
  return fences;
}

/** What of a range is left without some stretches of it. */
function without({ from, to }: TextRange, stretches: readonly TextRange[]): readonly TextRange[] {
  const starts = [from, ...stretches.map((stretch) => stretch.to)];
  const ends = [...stretches.map((stretch) => stretch.from), to];
  return starts
    .map((start, index) => ({ from: start, to: ends[index] ?? to }))
    .filter((range) => range.from < range.to);
}

/** An edit without the fences that it passes. */
function betweenFences(edit: TextReplacement, fences: readonly TextRange[]): TransactionSpec {
  const { from, insert } = edit;
  const changes = [{ from, to: from, insert }, ...without(edit, fences)];
  return { changes, selection: { anchor: from + insert.length } };
}

/** An edit with the empty lines that keep what stands beside it as it is. */
function withGaps(transaction: Transaction, edit: TextReplacement): readonly TransactionSpec[] {
  const { startState: state } = transaction;
  const { doc } = state;
  const { first, last, before, after } = editedLines(state, edit);
  // Where whole lines go, those around them come to stand beside each other.
  const isFirstKept = before[0] === after[0];
  const isLastKept = !isFirstKept && before.at(-1) === after.at(-1);
  const [start, end] = [Number(isFirstKept), Number(isLastKept)];
  const changed = (lines: readonly string[]) => lines.slice(start, lines.length - end);
  const neighbours = neighboursOf(state, first.number + start, last.number - end);
  const [isGapAbove, isGapBelow] = gapsOfChanged(neighbours, changed(before), changed(after));
  const gapAt = (from: number) => [{ changes: { from, insert: '\n' } }];
  return [
    ...(isGapAbove ? gapAt(doc.line(first.number + start).from) : []),
    transaction,
    ...(isGapBelow ? gapAt(doc.line(last.number - end).to) : []),
  ];
}

/** What a key means that takes blanks or a line break; null where it takes no more than it may. */
function meantBy(state: EditorState, taken: TextRange): TransactionSpec | null {
  const line = state.doc.lineAt(taken.from);
  const isMargin = /^[\s>]*$/.test(line.text.slice(0, taken.from - line.from));
  const isInLine = taken.to <= line.to;
  if ((isInLine && !isMargin) || isSpare(state, taken)) return null;
  if (!isInLine) return joined(state, taken) ?? {};
  // Blanks before the words keep these in their item.
  const isBehind = state.selection.main.head === taken.to && line.from > 0;
  return (isBehind && joined(state, { from: line.from - 1, to: taken.to })) || {};
}

/** Whoever deletes or replaces something leaves what stands beside it as it is published. */
export const blocksAreKept: Extension = EditorState.transactionFilter.of((transaction) => {
  const { startState: state } = transaction;
  if (!changesWords(transaction)) return transaction;
  const [edit, ...others] = replacementsOf(transaction.changes);
  if (!edit || others.length > 0) return transaction;

  const taken = state.sliceDoc(edit.from, edit.to);
  const userEvent = transaction.annotation(Transaction.userEvent) ?? 'input';
  if (state.selection.main.empty && taken.trim() === '' && edit.insert === '') {
    const meant = meantBy(state, edit);
    return meant ? { ...meant, scrollIntoView: true, userEvent } : transaction;
  }
  if (!taken.includes('\n')) return transaction;
  const fences = fencesPassed(state, edit);
  if (fences.length === 0) return withGaps(transaction, edit);
  return { ...betweenFences(edit, fences), scrollIntoView: true, userEvent };
});
