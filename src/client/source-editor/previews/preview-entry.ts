import { type Extension, Prec } from '@codemirror/state';
import { type EditorView, keymap } from '@codemirror/view';
import { previewsAt } from './live-previews.js';

/** Goes from the line beside a preview into its text, where the editor would pass it by. */
function enterPreview(view: EditorView, isForward: boolean): boolean {
  const { state } = view;
  const { main } = state.selection;
  const line = state.doc.lineAt(main.head);
  const next = isForward ? line.to + 1 : line.from - 1;
  if (!main.empty || next < 0 || next > state.doc.length) return false;
  const [preview] = previewsAt(state, next);
  if (!preview || preview.type === 'table') return false;

  // A wrapped line is first left row by row.
  const { head } = view.moveVertically(main, isForward);
  if (head !== main.head && line.from <= head && head <= line.to) return false;
  const anchor = isForward ? preview.from : state.doc.lineAt(preview.to).from;
  view.dispatch({ selection: { anchor }, scrollIntoView: true, userEvent: 'select' });
  return true;
}

export const previewEntry: Extension = Prec.high(
  keymap.of([
    { key: 'ArrowDown', run: (view) => enterPreview(view, true) },
    { key: 'ArrowUp', run: (view) => enterPreview(view, false) },
  ]),
);
