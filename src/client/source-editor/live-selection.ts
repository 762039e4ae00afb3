import { EditorState, type Extension } from '@codemirror/state';
import { isAnswer } from './late-insertion.js';
import { liveComponentInteraction, liveTableInteraction } from './live-context.js';

/** Whether cells or a component are selected, and not the text at the cursor. */
export function hasLiveSelection(state: EditorState): boolean {
  const interactions = [state.facet(liveTableInteraction), state.facet(liveComponentInteraction)];
  return interactions.some((interaction) => interaction?.hasSelection());
}

/** While cells or a component are selected, keys change nothing: the cursor may be far out of sight. */
export const keepTextBehindSelection: Extension = EditorState.transactionFilter.of(
  (transaction) => {
    const isTyped =
      transaction.docChanged &&
      ['input', 'delete', 'move'].some((event) => transaction.isUserEvent(event)) &&
      !transaction.annotation(isAnswer);
    return isTyped && hasLiveSelection(transaction.startState) ? [] : transaction;
  },
);
