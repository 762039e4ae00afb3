import { EditorSelection, EditorState, type StateCommand } from '@codemirror/state';
import { markdownSyntax } from '../markdown-syntax.js';

/** The state of an editor with a text in which "|" is the cursor, or both ends of what is selected. */
export function stateOf(text: string): EditorState {
  const [anchor = 0, head = anchor + 1] = [...text.matchAll(/\|/g)].map(({ index }) => index);
  return EditorState.create({
    doc: text.replaceAll('|', ''),
    selection: EditorSelection.single(anchor, head - 1),
    extensions: [markdownSyntax],
  });
}

/** What a key makes of a text; null when it leaves the key to others. */
export function written(text: string, command: StateCommand): string | null {
  let state = stateOf(text);
  const isTaken = command({
    state,
    dispatch: (transaction) => {
      ({ state } = transaction);
    },
  });
  const { from, to } = state.selection.main;
  const after = state.doc.toString();
  const selected = from === to ? '|' : `|${after.slice(from, to)}|`;
  return isTaken ? after.slice(0, from) + selected + after.slice(to) : null;
}
