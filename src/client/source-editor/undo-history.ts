import {
  ChangeSet,
  EditorSelection,
  EditorState,
  type Extension,
  type StateCommand,
  StateEffect,
  StateField,
  type Text,
  Transaction,
} from '@codemirror/state';
import { EditorView, type KeyBinding } from '@codemirror/view';
import { joinTexts } from '../../../public/joined-texts.js';
import { changesToNewerText } from './loading/newer-text.js';
import { besidePreviews, previewsAt } from './previews/live-previews.js';
import { stretchOfChanges, touches } from './text-changes.js';

/** A way back, or forth again, from a text that was written here. */
interface Step {
  readonly doc: Text;
  readonly changes: ChangeSet;
  /** Where it leads the cursor. */
  readonly selection: EditorSelection;
}

/** How to take out of a text what only keeps the writer's place in it. */
type Kept = Pick<Step, 'doc' | 'changes'>;

interface Steps {
  readonly undo: readonly Step[];
  readonly redo: readonly Step[];
  readonly kept: Kept | null;
  /** When the last one was written; 0 where nothing goes on from there. */
  readonly time: number;
}

const NO_STEPS: Steps = { undo: [], redo: [], kept: null, time: 0 };

/** More than a day of writing. */
const MOST_STEPS = 10_000;

/** Who stops for longer begins a new step. */
const PAUSE_MS = 500;

const setSteps = StateEffect.define<Steps>();

/** Tells what others wrote without the place that the shown text keeps for its writer. */
export const keepsPlaceIn = StateEffect.define<string>();

/** Letters, and what names no event: the page may make several changes for one press. */
const GOES_ON = /^(?:input\.type|delete)\b|^$/;

/** Where a step leads back: to its writer's cursor, or to what a tool changed elsewhere in the text. */
function placeBefore({ startState, changes }: Transaction): EditorSelection {
  const { selection } = startState;
  const { from, to } = selection.main;
  if (changes.touchesRange(from, to) !== false) return selection;
  let place = from;
  changes.iterChangedRanges((_from, end) => {
    place = end;
  });
  const [preview] = previewsAt(startState, place);
  // These have the keys themselves.
  if (preview?.type === 'mdx' || preview?.type === 'table') return selection;
  return EditorSelection.single(besidePreviews(startState, place) ?? place);
}

/** What is written in one go is one step; what others write in between never becomes part of one. */
function withWriting(steps: Steps, transaction: Transaction): Steps {
  const { startState, newDoc } = transaction;
  const event = transaction.annotation(Transaction.userEvent) ?? '';
  const time = transaction.annotation(Transaction.time) ?? 0;
  const changes = transaction.changes.invert(startState.doc);
  const last = steps.undo.at(-1);
  if (last?.doc === startState.doc) {
    const isBeside = touches(last.changes, transaction.changes);
    const isSoon = time - steps.time < PAUSE_MS;
    if (event === 'input.type.compose' || (isBeside && isSoon && GOES_ON.test(event))) {
      const step = { ...last, doc: newDoc, changes: changes.compose(last.changes) };
      return { undo: [...steps.undo.slice(0, -1), step], redo: [], kept: null, time };
    }
  }
  const { doc } = startState;
  // Who writes in the place that was kept for them has made it, too.
  const kept = steps.kept?.doc === doc ? steps.kept.changes : ChangeSet.empty(doc.length);
  const step = {
    doc: newDoc,
    changes: changes.compose(kept),
    selection: placeBefore(transaction).map(kept),
  };
  return { undo: [...steps.undo.slice(-MOST_STEPS), step], redo: [], kept: null, time };
}

const changesInto = (doc: Text, text: string) =>
  ChangeSet.of([...changesToNewerText(doc.toString(), text)], doc.length);

const history = StateField.define<Steps>({
  create: () => NO_STEPS,
  update(steps, transaction) {
    const given = transaction.effects.find((effect) => effect.is(setSteps));
    if (given) return given.value;
    // Who puts the cursor elsewhere begins a new step.
    if (!transaction.docChanged) return transaction.selection ? { ...steps, time: 0 } : steps;
    const isOwn = transaction.annotation(Transaction.addToHistory) !== false;
    if (isOwn) return withWriting(steps, transaction);
    const { newDoc: doc, effects } = transaction;
    const text = effects.find((effect) => effect.is(keepsPlaceIn))?.value;
    return { ...steps, kept: text === undefined ? null : { doc, changes: changesInto(doc, text) } };
  },
});

/** Lines whose blanks at the end are no difference, as programs take them away. */
const bareLines = (doc: Text) => doc.toJSON().map((line) => line.trimEnd());

const linesAt = (doc: Text, from: number, to: number) =>
  bareLines(doc.slice(doc.lineAt(from).from, doc.lineAt(to).to));

/** Whether none of the lines that a step wrote is left: it is not worth a comparison of whole texts. */
function isOverwritten({ doc, changes }: Step, lines: ReadonlySet<string>): boolean {
  const before = changes.apply(doc);
  let isAnyLeft = false;
  changes.iterChangedRanges((from, to, fromBefore, toBefore) => {
    const old = new Set(linesAt(before, fromBefore, toBefore));
    const written = linesAt(doc, from, to).filter((line) => line !== '' && !old.has(line));
    isAnyLeft ||= written.length === 0 || written.some((line) => lines.has(line));
  });
  return !isAnyLeft;
}

/**
 * A step in a text that others changed since: a line that they changed too stays as they left it, and
 * what they did already is not done again.
 */
function besideOthers({ doc, changes, selection }: Step, now: Text): Step {
  const after = changes.apply(doc);
  const [earlier, present, stepped] = [doc.toString(), now.toString(), after.toString()];
  const beside = joinTexts(earlier, present, stepped);
  // Lines that others only tidied up are still those that were written here.
  const across = beside.isWhole ? beside : joinTexts(earlier, stepped, present);
  const { text } = across.isWhole ? across : beside;
  const moved = selection.map(changesInto(after, text));
  return { doc: now, changes: changesInto(now, text), selection: moved };
}

function go(way: 'undo' | 'redo'): StateCommand {
  const back = way === 'undo' ? 'redo' : 'undo';
  return ({ state, dispatch }) => {
    if (state.readOnly) return false;
    const steps = state.field(history);
    const { doc } = state;
    let lines: ReadonlySet<string> | undefined;
    for (const [index, step] of [...steps[way].entries()].reverse()) {
      const isOwnText = doc.eq(step.doc);
      if (!isOwnText && isOverwritten(step, (lines ??= new Set(bareLines(doc))))) continue;
      const { changes, selection } = isOwnText ? step : besideOthers(step, doc);
      if (changes.empty) continue;
      const inverted = changes.invert(doc);
      const { from, to } = state.selection.main;
      const isThere = changes.touchesRange(from, to) !== false;
      const returned = {
        doc: changes.apply(doc),
        changes: inverted,
        selection: isThere ? state.selection : selection.map(inverted, 1),
      };
      dispatch(
        state.update({
          changes,
          selection,
          effects: setSteps.of({
            ...steps,
            [way]: steps[way].slice(0, index),
            [back]: [...steps[back], returned],
            time: 0,
          }),
          scrollIntoView: true,
          filter: false,
          userEvent: way,
        }),
      );
      return true;
    }
    return false;
  };
}

export const undo = go('undo');
export const redo = go('redo');

export function canUndo(state: EditorState): boolean {
  return state.field(history).undo.length > 0;
}

export const historyKeys: readonly KeyBinding[] = [
  { key: 'Mod-z', run: undo, preventDefault: true },
  { key: 'Mod-y', mac: 'Mod-Shift-z', run: redo, preventDefault: true },
  { linux: 'Ctrl-Shift-z', run: redo, preventDefault: true },
];

const menuOfBrowser = EditorView.domEventHandlers({
  beforeinput(event, view) {
    const command = { historyUndo: undo, historyRedo: redo }[event.inputType];
    if (!command) return false;
    event.preventDefault();
    // Chromium asks here, too, when a field beside the text has nothing left to take back.
    return view.root.activeElement?.matches('input, textarea') || command(view);
  },
});

/** Shows the text that is taken back: the cursor can be elsewhere, as when a table was edited. */
const takenBackInSight = EditorState.transactionExtender.of((transaction) => {
  if (!transaction.isUserEvent('undo') && !transaction.isUserEvent('redo')) return null;
  const { afterStart } = stretchOfChanges(transaction.changes);
  return { effects: EditorView.scrollIntoView(afterStart) };
});

export const undoHistory: Extension = [history, menuOfBrowser, takenBackInSight];

/** Forgets all steps: undo must never bring the text of one document into another. */
export function startNewHistory(view: EditorView): void {
  view.dispatch({ effects: setSteps.of(NO_STEPS) });
}
