import { EditorState, type Extension, type Transaction } from '@codemirror/state';
import { isAnswer } from './late-insertion.js';
import { liveComponentInteraction, liveTableInteraction } from './live-context.js';

/** Whether cells or a component are selected, and not the text at the cursor. */
export function hasLiveSelection(state: EditorState): boolean {
  const interactions = [state.facet(liveTableInteraction), state.facet(liveComponentInteraction)];
  return interactions.some((interaction) => interaction?.hasSelection());
}

/** Whether keys, pastes or drops change the text, and not the page. */
export function isUserChange(transaction: Transaction): boolean {
  const events = ['input', 'delete', 'move'];
  return transaction.docChanged && events.some((event) => transaction.isUserEvent(event));
}

/** While cells or a component are selected, keys change nothing: the cursor may be far out of sight. */
export const keepTextBehindSelection: Extension = EditorState.transactionFilter.of(
  (transaction) => {
    const isTyped = isUserChange(transaction) && !transaction.annotation(isAnswer);
    return isTyped && hasLiveSelection(transaction.startState) ? [] : transaction;
  },
);
