import { EditorState, Transaction } from '@codemirror/state';
import { replacementsOf, type TextReplacement } from './editing-aids.js';
import { changesWords } from './key-owner.js';
import { whatStandsAt } from './text-structure.js';

/**
 * What is meant by a change of a selection that ends before the words of a marked line: as a whole, the lines
 * above go, or are written anew; from within their words, those of the marked line join them.
 */
function meantChange(
  state: EditorState,
  { from, to, insert }: TextReplacement,
  isDeletion: boolean,
): TextReplacement | null {
  const last = state.doc.lineAt(to);
  if (from >= last.from || insert.includes('\n')) return null;
  const { markers, wordsFrom } = whatStandsAt(state, to);
  if (markers.length === 0 || to >= wordsFrom) return null;
  const first = whatStandsAt(state, from);
  if (!isDeletion) return { from: Math.max(from, first.wordsFrom), to: last.from - 1, insert };
  return from <= first.wordsFrom
    ? { from: first.line.from, to: last.from, insert }
    : { from, to: wordsFrom, insert };
}

/** No marker becomes a part of the words above it when those are deleted or written over. */
export const markersOutliveSelections = EditorState.transactionFilter.of((transaction) => {
  const { startState: state, changes, scrollIntoView } = transaction;
  const { main, ranges } = state.selection;
  const userEvent = transaction.annotation(Transaction.userEvent);
  const isWritten = userEvent === 'input' || userEvent === 'input.type';
  const isDeletion = transaction.isUserEvent('delete');
  if (main.empty || ranges.length > 1 || !changesWords(transaction)) return transaction;
  if (!userEvent || (!isWritten && !isDeletion)) return transaction;

  const [edit, ...others] = replacementsOf(changes);
  const isOfSelection = edit?.from === main.from && edit.to === main.to && others.length === 0;
  const change = isOfSelection ? meantChange(state, edit, isDeletion) : null;
  if (!change) return transaction;
  const selection = { anchor: change.from + change.insert.length };
  return { changes: change, selection, scrollIntoView, userEvent };
});
