import { EditorState } from '@codemirror/state';
import { replacementsOf } from './editing-aids.js';
import { inSteps } from './edit-steps.js';
import { counted } from './item-steps.js';
import { markOf, neighbourOf, numberOf } from './list-items.js';
import { isItem, whatStandsAt } from './text-structure.js';

/** A marker that is typed into an empty item takes the place of the one that is there. */
export const typedMarkersReplace = EditorState.transactionFilter.of((transaction) => {
  const { startState: state, changes } = transaction;
  if (!transaction.isUserEvent('input.type')) return transaction;
  const [edit, ...others] = replacementsOf(changes);
  if (edit?.insert !== ' ' || others.length > 0) return transaction;
  const { line, markers, wordsFrom } = whatStandsAt(state, edit.from);
  const [item, typed] = markers.filter(({ block }) => isItem(block)).slice(-2);
  if (!item || !typed || edit.from !== line.to || wordsFrom !== line.to) return transaction;
  if (state.sliceDoc(typed.from, line.to).endsWith(' ')) return transaction;
  const { block } = item;
  const number = numberOf(state, block);
  return {
    ...inSteps(state, [
      counted(neighbourOf(block, 'nextSibling'), number, number - 1),
      () => ({ changes: [{ from: markOf(block).from, to: typed.from }, edit] }),
    ]),
    selection: { anchor: markOf(block).from + line.to - typed.from + 1 },
    userEvent: 'input.type',
  };
});
