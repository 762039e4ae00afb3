import { history } from '@codemirror/commands';
import { Compartment, EditorState, type Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';

const slot = new Compartment();

/** The default forgets after a hundred steps, which is less than an hour of writing. */
const remembered = history({ minDepth: 10_000 });

/** Shows the text that is taken back: the cursor can be elsewhere, as when a table was edited. */
const takenBackInSight = EditorState.transactionExtender.of((transaction) => {
  if (!transaction.isUserEvent('undo') && !transaction.isUserEvent('redo')) return null;
  let position = transaction.newDoc.length;
  transaction.changes.iterChangedRanges((_fromA, _toA, from) => {
    position = Math.min(position, from);
  });
  return { effects: EditorView.scrollIntoView(position) };
});

export const undoHistory: Extension = [slot.of(remembered), takenBackInSight];

/** Forgets all steps: undo must never bring the text of one document into another. */
export function startNewHistory(view: EditorView): void {
  view.dispatch({ effects: slot.reconfigure([]) });
  view.dispatch({ effects: slot.reconfigure(remembered) });
}
