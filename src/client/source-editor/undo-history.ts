import { history } from '@codemirror/commands';
import { Compartment, type Extension } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';

const slot = new Compartment();

/** A day of writing can be taken back. */
const remembered = history({ minDepth: 10_000 });

export const undoHistory: Extension = slot.of(remembered);

/** Forgets all steps: undo must never bring the text of one document into another. */
export function startNewHistory(view: EditorView): void {
  view.dispatch({ effects: slot.reconfigure([]) });
  view.dispatch({ effects: slot.reconfigure(remembered) });
}
