import {
  type ChangeSet,
  EditorState,
  type Extension,
  Transaction,
  type TransactionSpec,
} from '@codemirror/state';
import type { TextRange } from '../../../types/source-lines.js';
import { movesBlocks } from '../edit-steps.js';
import { neighbourOf } from '../items/list-items.js';
import { changesWords } from '../key-owner.js';
import { replacementsOf, type TextReplacement } from '../text-changes.js';
import { isItem, whatStandsAt } from '../text-structure.js';
import { deletionBetweenFences } from './kept-fences.js';
import { gapsOfChanged, neighboursOf } from './neighbours.js';
import { editedLines, meantByKey } from './taken-line-breaks.js';

/** The lines below some that go, of which an item takes the number of the first one that went. */
function belowGone(state: EditorState, gone: TextRange, below: readonly string[]) {
  const { markers } = whatStandsAt(state, gone.to);
  const item = markers.findLast(({ block }) => isItem(block));
  const above = item && neighbourOf(item.block, 'prevSibling');
  const [first = '', ...others] = below;
  return above && above.from >= gone.from
    ? [first.replace(/\d+(?=[.)]\s)/, '1'), ...others]
    : below;
}

/** An edit with the empty lines that keep what stands beside it as it is. */
function withGaps(transaction: Transaction, edit: TextReplacement): readonly TransactionSpec[] {
  const { startState: state } = transaction;
  const { doc } = state;
  const { first, last, before, after } = editedLines(state, edit);
  if (first.number === last.number) return [transaction];
  // Where whole lines go, those around them come to stand beside each other.
  const isFirstKept = before[0] === after[0];
  // Of the last one there may be only its end left.
  const rest = after.at(-1) ?? '';
  const isWhole = before.at(-1) === rest;
  const isRest = !isWhole && edit.from === first.from && edit.insert === '' && rest.trim() !== '';
  const isLastKept = !isFirstKept && (isWhole || isRest);
  const [start, end] = [Number(isFirstKept), Number(isLastKept)];
  const changed = (lines: readonly string[]) => lines.slice(start, lines.length - end);
  const { above, below } = neighboursOf(state, first.number + start, last.number - end);
  const kept = isLastKept ? [rest, ...below.slice(1)] : below;
  const neighbours = { above, below: belowGone(state, edit, kept) };
  const [isGapAbove, isGapBelow] = gapsOfChanged(neighbours, changed(before), changed(after));
  const gapAt = (from: number) => [{ changes: { from, insert: '\n' } }];
  const gaps = Number(isGapAbove) + Number(isGapBelow);
  return [
    ...(isGapAbove ? gapAt(doc.line(first.number + start).from) : []),
    transaction,
    ...(isGapBelow ? gapAt(doc.line(last.number - end).to) : []),
    // The cursor stays before the words that are left.
    ...(isRest && gaps > 0 ? [{ selection: { anchor: edit.from + gaps }, sequential: true }] : []),
  ];
}

/** Writes at a place after something else is gone, so that each step leaves the others as they are. */
export function writtenAfterDeletion(
  state: EditorState,
  gone: TextRange,
  { from, insert }: TextReplacement,
  [deletion, input]: readonly [deletion: string, input: string],
): TransactionSpec & { readonly changes: ChangeSet } {
  const emptied = state.update({
    changes: { from: gone.from, to: gone.to },
    selection: { anchor: gone.from },
    userEvent: deletion,
  });
  const unchanged = { changes: state.changes() };
  if (!emptied.docChanged) return unchanged;
  const isInPlace = gone.from <= from && from <= gone.to;
  const place = isInPlace ? emptied.newSelection.main.head : emptied.changes.mapPos(from);
  const atPlace = emptied.state.update({ selection: { anchor: place } });
  const filled = atPlace.state.update({
    changes: { from: place, insert },
    selection: { anchor: place + insert.length },
    userEvent: input,
  });
  // Where a text may not stand, nothing goes for it.
  if (insert.trim() !== '' && !filled.docChanged) return unchanged;
  return {
    changes: emptied.changes.compose(filled.changes),
    selection: filled.newSelection,
    scrollIntoView: true,
    userEvent: input,
    annotations: movesBlocks.of(true),
  };
}

/** What an edit means that takes line breaks or blanks; null where it may do so as it is. */
function meantBy(transaction: Transaction, edit: TextReplacement): TransactionSpec | null {
  const { startState: state } = transaction;
  const isDeletion = transaction.isUserEvent('delete');
  const taken = state.sliceDoc(edit.from, edit.to);
  if (isDeletion && state.selection.main.empty && taken.trim() === '')
    return meantByKey(state, edit);
  if (!taken.includes('\n') || transaction.isUserEvent('input.type.compose')) return null;
  if (!isDeletion) {
    const userEvent = transaction.annotation(Transaction.userEvent) ?? 'input';
    return writtenAfterDeletion(state, edit, edit, ['delete.selection', userEvent]);
  }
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
