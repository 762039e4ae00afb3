import { EditorSelection, EditorState, type Extension, type StateCommand } from '@codemirror/state';
import { markdownSyntax } from '../markdown-syntax.js';

/** The state of an editor with a text in which "|" is the cursor, or both ends of what is selected. */
export function stateOf(text: string, extensions: Extension = []): EditorState {
  const [anchor = 0, head = anchor + 1] = [...text.matchAll(/\|/g)].map(({ index }) => index);
  return EditorState.create({
    doc: text.replaceAll('|', ''),
    selection: EditorSelection.single(anchor, head - 1),
    extensions: [markdownSyntax, extensions],
  });
}

/** The text of an editor, with "|" as in `stateOf`. */
export function textOf({ doc, selection: { main } }: EditorState): string {
  const [before, selected, behind] = [
    doc.sliceString(0, main.from),
    doc.sliceString(main.from, main.to),
    doc.sliceString(main.to),
  ];
  return `${before}|${selected}${main.empty ? '' : '|'}${behind}`;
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
  return isTaken ? textOf(state) : null;
}
