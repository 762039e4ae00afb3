import { EditorState } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import type { TextRange } from '../../../types/source-lines.js';

/** What the editor does with a clipboard, without a page. */
export interface Clipboard {
  readonly text: string;
  /** Whether it is the cursor's line, copied with nothing selected. */
  readonly isLine: boolean;
}

/** What goes when it is cut. */
function takenRange({ doc, selection: { main } }: EditorState): TextRange {
  const { from, to } = doc.lineAt(main.head);
  return main.empty ? { from, to: Math.min(to + 1, doc.length) } : main;
}

export function copied(state: EditorState): Clipboard {
  const { main } = state.selection;
  const { from, to } = main.empty ? state.doc.lineAt(main.head) : main;
  const text = state
    .facet(EditorView.clipboardOutputFilter)
    .reduce((before, filter) => filter(before, state), state.sliceDoc(from, to));
  return { text, isLine: main.empty };
}

export const cut = (state: EditorState): EditorState =>
  state.update({ changes: takenRange(state), userEvent: 'delete.cut' }).state;

export function pasted(state: EditorState, { text, isLine }: Clipboard): EditorState {
  const { main } = state.selection;
  const { from } = state.doc.lineAt(main.head);
  const change =
    isLine && main.empty
      ? {
          changes: { from, insert: `${text}\n` },
          selection: { anchor: main.head + text.length + 1 },
        }
      : state.replaceSelection(text);
  return state.update(change, { userEvent: 'input.paste' }).state;
}

export function dragged(state: EditorState, place: number): EditorState {
  const { from, to } = state.selection.main;
  const changes = state.changes([
    { from, to },
    { from: place, insert: copied(state).text },
  ]);
  const selection = { anchor: changes.mapPos(place, -1), head: changes.mapPos(place, 1) };
  return state.update({ changes, selection, userEvent: 'move.drop' }).state;
}
