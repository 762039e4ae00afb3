import {
  Annotation,
  type ChangeSet,
  type StateCommand,
  StateField,
  Transaction,
} from '@codemirror/state';
import { areKeysForText } from '../key-owner.js';
import { joinedLines } from './joined-lines.js';

/** What Enter and Backspace did before words, while nothing else has happened. */
interface Step {
  readonly kind: 'break' | 'marker';
  /** What makes the text again what it was before. */
  readonly inverted: ChangeSet;
  readonly cursor: number;
}

/** Backspace took the marker of a line away. */
export const takesMarker = Annotation.define<true>();
const isTakenBack = Annotation.define<true>();

function stepOf(transaction: Transaction): Step | null {
  const { startState, newDoc, changes } = transaction;
  const { main } = startState.selection;
  const isBreak =
    transaction.annotation(Transaction.userEvent) === 'input' &&
    newDoc.lines > startState.doc.lines;
  const kind = transaction.annotation(takesMarker) ? 'marker' : isBreak ? 'break' : null;
  if (!kind || !main.empty) return null;
  return { kind, inverted: changes.invert(startState.doc), cursor: main.head };
}

export const lastSteps = StateField.define<readonly Step[]>({
  create: () => [],
  update(steps, transaction) {
    if (transaction.annotation(isTakenBack)) return steps.slice(0, -1);
    if (!transaction.docChanged) return transaction.selection ? [] : steps;
    const step = stepOf(transaction);
    return step ? [...steps, step] : [];
  },
});

/**
 * Backspace again takes back the line break that was just made, with all that came of it. When it has just
 * taken a marker, it joins the words to those above as if that were still there: what belongs to them, and
 * the lines around, stay as they are.
 */
export const goOnBackward: StateCommand = ({ state, dispatch }) => {
  const step = state.field(lastSteps, false)?.at(-1);
  const { head } = state.selection.main;
  const isBeforeWords = state.sliceDoc(head, state.doc.lineAt(head).to).trim() !== '';
  if (!step || state.readOnly || !areKeysForText(state)) return false;
  if (step.kind === 'break' && !isBeforeWords) return false;
  const { inverted, cursor } = step;
  const before = state.update({ changes: inverted, selection: { anchor: cursor }, filter: false });
  const { doc } = before.state;
  const { number } = doc.lineAt(cursor);
  const isJoining = step.kind === 'marker';
  const join = isJoining && number > 1 ? joinedLines(before.state, doc.line(number - 1)) : null;
  if (isJoining && !join) return false;
  const userEvent = 'delete.backward';
  const after = join ? before.state.update(join, { userEvent }) : null;
  dispatch(
    state.update({
      changes: after ? inverted.compose(after.changes) : inverted,
      selection: (after ?? before).newSelection,
      scrollIntoView: true,
      userEvent,
      annotations: isTakenBack.of(true),
      filter: false,
    }),
  );
  return true;
};
