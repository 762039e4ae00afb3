import { EditorState } from '@codemirror/state';
import { replacementsOf } from './editing-aids.js';
import { inSteps } from './edit-steps.js';
import { counted } from './item-steps.js';
import { neighbourOf, numberOf } from './list-items.js';
import { isItem, whatStandsAt } from './text-structure.js';

const TWO_MARKERS = /(?:[-*+]|\d[.)])[ \t]+(?:[-*+]|\d+[.)])$/;

/** A marker that is typed into an empty item says of which kind that is. */
export const typedMarkersReplace = EditorState.transactionFilter.of((transaction) => {
  const { startState: state, changes } = transaction;
  if (!transaction.isUserEvent('input.type')) return transaction;
  const [edit, ...others] = replacementsOf(changes);
  if (edit?.insert !== ' ' || others.length > 0) return transaction;
  const before = state.sliceDoc(state.doc.lineAt(edit.from).from, edit.from);
  if (!TWO_MARKERS.test(before)) return transaction;
  const { line, markers, wordsFrom } = whatStandsAt(state, edit.from);
  const [item, typed] = markers.filter(({ block }) => isItem(block)).slice(-2);
  if (!item || !typed || edit.from !== line.to || wordsFrom !== line.to) return transaction;
  const userEvent = 'input.type';
  const [own, other] = [item.from, typed.from].map((from) =>
    /\d/.test(state.sliceDoc(from, from + 1)),
  );
  // Whoever writes all markers by hand means the one that is there.
  if (own === other) return { changes: { from: typed.from, to: line.to }, userEvent };
  const { block } = item;
  const number = numberOf(state, block);
  return {
    ...inSteps(state, [
      counted(neighbourOf(block, 'nextSibling'), number, number - 1),
      () => ({ changes: [{ from: item.from, to: typed.from }, edit] }),
    ]),
    selection: { anchor: item.from + line.to - typed.from + 1 },
    userEvent,
  };
});
