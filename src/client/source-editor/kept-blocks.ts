import {
  EditorState,
  type Extension,
  type Line,
  Transaction,
  type TransactionSpec,
} from '@codemirror/state';
import type { TextRange } from '../../types/source-lines.js';
import { movesBlocks } from './edit-steps.js';
import { replacementsOf, type TextReplacement } from './editing-aids.js';
import { changesWords } from './key-owner.js';
import { deletionBetweenFences } from './kept-fences.js';
import { previewsAt } from './live-previews.js';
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

/** An edit with the empty lines that keep what stands beside it as it is. */
function withGaps(transaction: Transaction, edit: TextReplacement): readonly TransactionSpec[] {
  const { startState: state } = transaction;
  const { doc } = state;
  const { first, last, before, after } = editedLines(state, edit);
  if (first.number === last.number) return [transaction];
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
function keyMeant(state: EditorState, taken: TextRange): TransactionSpec | null {
  const line = state.doc.lineAt(taken.from);
  const isMargin = /^[\s>]*$/.test(line.text.slice(0, taken.from - line.from));
  const isInLine = taken.to <= line.to;
  const isFree = !isMargin || whatStandsAt(state, line.from).containers.length === 0;
  if ((isInLine && isFree) || isSpare(state, taken)) return null;
  if (!isInLine) return joined(state, taken) ?? {};
  // Blanks before the words keep these in their item.
  const isBehind = state.selection.main.head === taken.to && line.from > 0;
  return (isBehind && joined(state, { from: line.from - 1, to: taken.to })) || {};
}

/** Writes in place of several lines after these are gone, so that each step leaves the others as they are. */
function written(transaction: Transaction, edit: TextReplacement): TransactionSpec {
  const { from, to, insert } = edit;
  const emptied = transaction.startState.update({
    changes: { from, to },
    selection: { anchor: from },
    userEvent: 'delete.selection',
  });
  if (!emptied.docChanged) return {};
  const { state } = emptied;
  const place = state.selection.main.head;
  const userEvent = transaction.annotation(Transaction.userEvent) ?? 'input';
  const filled = state.update({
    changes: { from: place, insert },
    selection: { anchor: place + insert.length },
    userEvent,
  });
  return {
    changes: emptied.changes.compose(filled.changes),
    selection: filled.newSelection,
    annotations: movesBlocks.of(true),
  };
}

/** What an edit means that takes line breaks or blanks; null where it may do so as it is. */
function meantBy(transaction: Transaction, edit: TextReplacement): TransactionSpec | null {
  const { startState: state } = transaction;
  const isDeletion = transaction.isUserEvent('delete');
  const taken = state.sliceDoc(edit.from, edit.to);
  if (isDeletion && state.selection.main.empty && taken.trim() === '') return keyMeant(state, edit);
  if (!taken.includes('\n') || transaction.isUserEvent('input.type.compose')) return null;
  if (!isDeletion) return written(transaction, edit);
  return edit.insert === '' ? deletionBetweenFences(state, edit) : null;
}

/** Whoever deletes or replaces something leaves what stands beside it as it is published. */
export const blocksAreKept: Extension = EditorState.transactionFilter.of((transaction) => {
  const [edit, ...others] = changesWords(transaction) ? replacementsOf(transaction.changes) : [];
  if (!edit || others.length > 0 || edit.from === edit.to) return transaction;
  const meant = meantBy(transaction, edit);
  const userEvent = transaction.annotation(Transaction.userEvent) ?? 'input';
  return meant ? { ...meant, scrollIntoView: true, userEvent } : withGaps(transaction, edit);
});
