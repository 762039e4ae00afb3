import {
  EditorState,
  type Extension,
  Prec,
  StateEffect,
  StateField,
  type Transaction,
} from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import type { TextRange } from '../../types/source-lines.js';
import { movesBlocks } from './edit-steps.js';
import { documentLoadedEffect, isAnswer } from './late-insertion.js';
import {
  liveComponentInteraction,
  livePreviewExitEffect,
  liveTableInteraction,
} from './live-context.js';
import { besidePreviews } from './previews/live-previews.js';

/** The source of an image, a link, a field or a diagram, and the place in it that was pressed. */
interface PressedSource extends TextRange {
  readonly place: number;
}

const keysGivenEffect = StateEffect.define<PressedSource | null>();

/** What was pressed while the cursor was elsewhere; null when the keys are for the cursor. */
const pressed = StateField.define<PressedSource | null>({
  create: () => null,
  update(source, { effects, selection, changes }) {
    const given = effects.find((effect) => effect.is(keysGivenEffect));
    if (given) return given.value;
    const isOver = effects.some(
      (effect) => effect.is(documentLoadedEffect) || effect.is(livePreviewExitEffect),
    );
    if (source === null || selection || isOver) return null;
    const from = changes.mapPos(source.from, 1);
    const to = Math.max(from, changes.mapPos(source.to, -1));
    return { from, to, place: changes.mapPos(source.place) };
  },
});

/** In Source mode the text always has the keys. */
export function pressedSource(state: EditorState): PressedSource | null {
  return state.field(pressed, false) ?? null;
}

/** Whoever is pressed in Live mode gets the keys; null gives them back to the text. */
export function giveKeys(view: EditorView, source: PressedSource | null): void {
  if (pressedSource(view.state) === source) return;
  view.dispatch({ effects: keysGivenEffect.of(source) });
}

/** Who closed what was opened for a press goes on behind what was pressed: the cursor may be far away. */
export function returnKeys(view: EditorView): void {
  const source = pressedSource(view.state);
  const anchor = source && besidePreviews(view.state, Math.max(source.place, source.to));
  if (anchor === null) giveKeys(view, null);
  else view.dispatch({ selection: { anchor }, userEvent: 'select' });
}

/** Whether keys are meant for the text at the cursor, and not for what was pressed or selected beside it. */
export function areKeysForText(state: EditorState): boolean {
  const interactions = [state.facet(liveTableInteraction), state.facet(liveComponentInteraction)];
  return (
    pressedSource(state) === null &&
    !interactions.some((interaction) => interaction?.hasSelection())
  );
}

/** Whether a key writes: letters, those of an input method, and accents that wait for theirs. */
export function isWritingKey(event: KeyboardEvent): boolean {
  const { key, ctrlKey, metaKey, altKey } = event;
  if (key === 'Process' || key === 'Dead') return true;
  if (key.length !== 1) return false;
  // With AltGr, or Option on a Mac, a key writes another letter.
  const isShortcut = ctrlKey || metaKey || (altKey && /\w/.test(key));
  return !isShortcut || event.getModifierState('AltGraph');
}

/** Whether keys, pastes or drops change the text, and not the page. */
function isUserChange(transaction: Transaction): boolean {
  const events = ['input', 'delete', 'move'];
  return transaction.docChanged && events.some((event) => transaction.isUserEvent(event));
}

/** Whether a user changes words, and does not move whole blocks. */
export function changesWords(transaction: Transaction): boolean {
  return isUserChange(transaction) && !transaction.annotation(movesBlocks);
}

/** Whether a key moves the cursor; on a Mac letters do so too. */
export function isMovingKey({ key, ctrlKey, altKey }: KeyboardEvent): boolean {
  const isMacMove = ctrlKey && /^[abefnpv]$/.test(key) && navigator.platform.startsWith('Mac');
  // With Alt these move lines.
  const isLineMove = altKey && /^Arrow(?:Up|Down)$/.test(key);
  return isMacMove || (!isLineMove && /^(?:Arrow|Home$|End$|Page)/.test(key));
}

/** Whoever moves on does so from what was pressed: the cursor may be far out of sight. */
const keysGoOnFromPress = EditorView.domEventHandlers({
  keydown(event, view) {
    const source = pressedSource(view.state);
    if (source === null || !isMovingKey(event)) return false;
    const anchor = besidePreviews(view.state, source.place);
    if (anchor === null) return false;
    view.dispatch({ selection: { anchor }, scrollIntoView: true, userEvent: 'select' });
    // An arrow alone leads there, and all others from there.
    const { key, shiftKey, ctrlKey, altKey, metaKey } = event;
    return key.startsWith('Arrow') && !(shiftKey || ctrlKey || altKey || metaKey);
  },
});

/** What a toolbar changed is taken back in sight, and the cursor may be far away: the next words stand there. */
const cursorFollowsUndo = EditorView.updateListener.of(({ view, state, transactions, changes }) => {
  const isTakenBack = transactions.some(
    (each) => each.isUserEvent('undo') || each.isUserEvent('redo'),
  );
  if (!isTakenBack || !areKeysForText(state)) return;
  const { from, to } = state.selection.main;
  let isThere = false;
  let end = from;
  changes.iterChangedRanges((_fromA, _toA, fromB, toB) => {
    isThere ||= fromB <= to && from <= toB;
    end = toB;
  });
  const anchor = isThere ? null : besidePreviews(state, end);
  if (anchor !== null) view.dispatch({ selection: { anchor } });
});

/** Keys that are not for the text change nothing in it. */
export const keysHaveOwners: Extension = [
  pressed,
  Prec.high(keysGoOnFromPress),
  cursorFollowsUndo,
  EditorState.transactionFilter.of((transaction) => {
    const isTyped = isUserChange(transaction) && !transaction.annotation(isAnswer);
    return isTyped && !areKeysForText(transaction.startState) ? [] : transaction;
  }),
];
