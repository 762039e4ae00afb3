import {
  Annotation,
  type ChangeSet,
  type StateCommand,
  StateField,
  Transaction,
} from '@codemirror/state';

interface LineBreak {
  /** What makes the text again what it was before. */
  readonly inverted: ChangeSet;
  readonly cursor: number;
}

const isTakenBack = Annotation.define<true>();

/** The line breaks that were just made, one after the other, until anything else happens. */
export const lastBreaks = StateField.define<readonly LineBreak[]>({
  create: () => [],
  update(breaks, transaction) {
    const { startState, newDoc, changes, docChanged, selection } = transaction;
    if (transaction.annotation(isTakenBack)) return breaks.slice(0, -1);
    if (!docChanged) return selection ? [] : breaks;
    const { main } = startState.selection;
    const isBreak = newDoc.lines > startState.doc.lines && main.empty;
    if (transaction.annotation(Transaction.userEvent) !== 'input' || !isBreak) return [];
    return [...breaks, { inverted: changes.invert(startState.doc), cursor: main.head }];
  },
});

/** Backspace takes back a line break that was made before words, with all that came of it. */
export const takeBreakBack: StateCommand = ({ state, dispatch }) => {
  const last = state.field(lastBreaks, false)?.at(-1);
  const { head } = state.selection.main;
  const words = state.sliceDoc(head, state.doc.lineAt(head).to).trim();
  if (!last || state.readOnly || words === '') return false;
  dispatch(
    state.update({
      changes: last.inverted,
      selection: { anchor: last.cursor },
      scrollIntoView: true,
      userEvent: 'delete.backward',
      annotations: isTakenBack.of(true),
      filter: false,
    }),
  );
  return true;
};
