import {
  EditorState,
  type Extension,
  StateEffect,
  StateField,
  type Transaction,
} from '@codemirror/state';
import type { EditorView } from '@codemirror/view';
import { documentLoadedEffect, isAnswer } from './late-insertion.js';
import {
  liveComponentInteraction,
  livePreviewExitEffect,
  liveTableInteraction,
} from './live-context.js';

const keysGivenEffect = StateEffect.define<{ readonly toText: boolean }>();

/** Whether an image, a link, a field or a diagram was pressed, and the cursor is still elsewhere. */
const isCursorLeft = StateField.define<boolean>({
  create: () => false,
  update(isLeft, { effects, selection }) {
    const given = effects.find((effect) => effect.is(keysGivenEffect));
    if (given) return !given.value.toText;
    const isOver = effects.some(
      (effect) => effect.is(documentLoadedEffect) || effect.is(livePreviewExitEffect),
    );
    return isLeft && !selection && !isOver;
  },
});

/** Whoever is pressed in Live mode gets the keys. */
export function giveKeys(view: EditorView, { toText }: { readonly toText: boolean }): void {
  if (view.state.field(isCursorLeft, false) !== toText) return;
  view.dispatch({ effects: keysGivenEffect.of({ toText }) });
}

/** Whether keys are meant for the text at the cursor, and not for what was pressed or selected beside it. */
export function areKeysForText(state: EditorState): boolean {
  const interactions = [state.facet(liveTableInteraction), state.facet(liveComponentInteraction)];
  return (
    !state.field(isCursorLeft, false) &&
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
export function isUserChange(transaction: Transaction): boolean {
  const events = ['input', 'delete', 'move'];
  return transaction.docChanged && events.some((event) => transaction.isUserEvent(event));
}

/** Keys that are not for the text change nothing in it: the cursor may be far out of sight. */
export const keysHaveOwners: Extension = [
  isCursorLeft,
  EditorState.transactionFilter.of((transaction) => {
    const isTyped = isUserChange(transaction) && !transaction.annotation(isAnswer);
    return isTyped && !areKeysForText(transaction.startState) ? [] : transaction;
  }),
];
