import { EditorView } from '@codemirror/view';
import type { EarlyInput } from '../../types/source-editor.js';

function type(view: EditorView, text: string): void {
  const { from, to } = view.state.selection.main;
  const insert = () =>
    view.state.update(view.state.replaceSelection(text), {
      userEvent: 'input.type',
      scrollIntoView: true,
    });
  const isTaken = view.state
    .facet(EditorView.inputHandler)
    .some((handle) => handle(view, from, to, text, insert));
  if (!isTaken) view.dispatch(insert());
}

/** Does what would have been done with keys and words that came before the text was there. */
export function replayInput(view: EditorView, inputs: readonly EarlyInput[]): void {
  /** The key that has done its work before its letter comes. */
  let takenKey = '';
  for (const input of inputs) {
    if (typeof input === 'string') {
      if (input !== takenKey) type(view, input);
    } else {
      const isLeft = view.contentDOM.dispatchEvent(input);
      takenKey = !isLeft && input instanceof KeyboardEvent ? input.key : '';
    }
  }
}
