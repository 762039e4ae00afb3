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
import type { LiveTableSelection } from './live-context.js';
import { besidePreviews, previewsAt } from './previews/live-previews.js';
import { changedCells, movedSelection, textChange } from './table/moves.js';
import { stretchOfChanges } from './text-changes.js';

/** What was pressed while the cursor was elsewhere. */
interface PressedSource extends TextRange {
  /** A component that is selected shows its tools; all else is a source: images, links, fields, diagrams. */
  readonly kind: 'component' | 'source';
  /** The place in it that was pressed. */
  readonly place: number;
}

interface SelectedCells {
  readonly kind: 'cells';
  readonly cells: LiveTableSelection;
}

type KeyOwner = PressedSource | SelectedCells;

const keysGivenEffect = StateEffect.define<KeyOwner | null>();

const isUndo = (transaction: Transaction): boolean =>
  transaction.isUserEvent('undo') || transaction.isUserEvent('redo');

/** Cells and components that undo has changed have the keys, so that the next ones are for them. */
function ownerOfChange(transaction: Transaction): KeyOwner | null {
  const { state, changes } = transaction;
  const { afterStart: from, afterEnd: to } = stretchOfChanges(changes);
  const [preview, ...others] = previewsAt(state, from, Math.max(from, to));
  if (!preview || others.length > 0 || from < preview.from || to > preview.to) return null;
  if (preview.type === 'mdx') return { ...preview, kind: 'component', place: preview.from };
  const cells = preview.type === 'table' && changedCells(textChange(transaction));
  return cells ? { kind: 'cells', cells } : null;
}

/** Who has the keys after a change of the text around them; null when they went with it. */
function movedOwner(owner: KeyOwner, transaction: Transaction): KeyOwner | null {
  if (owner.kind === 'cells') {
    const cells = movedSelection(transaction, owner.cells);
    return cells && { kind: 'cells', cells };
  }
  const { changes, state } = transaction;
  const from = changes.mapPos(owner.from, 1);
  const to = Math.max(from, changes.mapPos(owner.to, -1));
  const isGone =
    owner.kind === 'component'
      ? previewsAt(state, from)[0]?.type !== 'mdx'
      : from === to && owner.from < owner.to;
  return isGone ? null : { ...owner, from, to, place: changes.mapPos(owner.place) };
}

/**
 * Who has the keys in place of the text: one at a time. Whoever takes them ends what had them before, and
 * whoever puts the cursor anywhere gives them back to the text.
 */
const keyOwner = StateField.define<KeyOwner | null>({
  create: () => null,
  update(owner, transaction) {
    const { effects, docChanged, selection } = transaction;
    const given = effects.findLast((effect) => effect.is(keysGivenEffect));
    if (given) return given.value;
    if (docChanged && isUndo(transaction)) return ownerOfChange(transaction);
    if (effects.some((effect) => effect.is(documentLoadedEffect))) return null;
    // What was asked for earlier takes the keys from nobody.
    if (selection && !transaction.annotation(isAnswer)) return null;
    return owner && docChanged ? movedOwner(owner, transaction) : owner;
  },
  provide: (field) =>
    EditorView.editorAttributes.from(field, (owner): Record<string, string> =>
      owner ? { 'data-keys-beside-text': '' } : {},
    ),
});

const ownerOf = (state: EditorState): KeyOwner | null => state.field(keyOwner, false) ?? null;

/** Whether keys are meant for the text at the cursor, as they always are in Source mode. */
export const areKeysForText = (state: EditorState): boolean => ownerOf(state) === null;

/** The source of what has the keys; null for cells, and for the text. */
export function pressedSource(state: EditorState): PressedSource | null {
  const owner = ownerOf(state);
  return owner?.kind === 'cells' ? null : owner;
}

export function selectedCells(state: EditorState): LiveTableSelection | null {
  const owner = ownerOf(state);
  return owner?.kind === 'cells' ? owner.cells : null;
}

/** Null gives the keys to the text, with the cursor where it is. */
export function giveKeys(view: EditorView, owner: KeyOwner | null): void {
  if (ownerOf(view.state) !== owner) view.dispatch({ effects: keysGivenEffect.of(owner) });
}

/** Goes with a cursor that nobody has put where it is: whoever has the keys keeps them. */
export const keepKeys = (state: EditorState): StateEffect<unknown> =>
  keysGivenEffect.of(ownerOf(state));

/** Where the text goes on behind what has its keys: the cursor may be far away. */
export function placeBehindOwner(state: EditorState): number | null {
  const owner = ownerOf(state);
  if (!owner) return null;
  const last =
    owner.kind === 'cells'
      ? state.doc.line(owner.cells.startLine).from
      : Math.max(owner.place, owner.to);
  return besidePreviews(state, last);
}

/** Gives the keys back to the text, behind what had them. */
export function returnKeys(view: EditorView): void {
  const anchor = placeBehindOwner(view.state);
  if (anchor === null) giveKeys(view, null);
  else view.dispatch({ selection: { anchor }, userEvent: 'select' });
}

/**
 * Input methods may take Escape and Ctrl+C, too, and then only the places of the keys tell which they are. The
 * one of the backquote is missing: in Japan the key there turns the input method on and off.
 */
const LETTERS_AND_SIGNS =
  /^(?:Key|Digit|Numpad|Intl|Bracket|Backslash|Minus|Equal|Semicolon|Quote|Comma|Period|Slash|$)/;

const isMac = (): boolean => navigator.platform.startsWith('Mac');

/** Whether a key writes: letters, those of an input method, and accents that wait for theirs. */
export function isWritingKey(event: KeyboardEvent): boolean {
  const { key, code, ctrlKey, metaKey, altKey } = event;
  const isWritten =
    key === 'Process' ? LETTERS_AND_SIGNS.test(code) : key === 'Dead' || key.length === 1;
  // With AltGr, or Option on a Mac, a key writes another letter.
  const isShortcut = ctrlKey || metaKey || (altKey && !isMac());
  return isWritten && (!isShortcut || event.getModifierState('AltGraph'));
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
  const isMacMove = ctrlKey && /^[abefnpv]$/.test(key) && isMac();
  // With Alt these move lines.
  const isLineMove = altKey && /^Arrow(?:Up|Down)$/.test(key);
  return isMacMove || (!isLineMove && /^(?:Arrow|Home$|End$|Page)/.test(key));
}

/** Whoever moves on does so from what was pressed: the cursor may be far out of sight. */
const keysGoOnFromPress = EditorView.domEventHandlers({
  // The browser would bring the hidden cursor into sight.
  beforeinput(event, { state }) {
    const isTyped = !areKeysForText(state) && !event.inputType.startsWith('history');
    if (isTyped) event.preventDefault();
    return isTyped;
  },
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

/** What was asked for, or is dropped, has a place of its own in the text. */
const hasOwnPlace = (transaction: Transaction): boolean =>
  transaction.annotation(isAnswer) === true ||
  ['input.drop', 'move.drop'].some((event) => transaction.isUserEvent(event));

/** Keys that are not for the text change nothing in it. */
export const keysHaveOwners: Extension = [
  keyOwner,
  Prec.high(keysGoOnFromPress),
  EditorState.transactionFilter.of((transaction) => {
    const isTyped = isUserChange(transaction) && !hasOwnPlace(transaction);
    return isTyped && !areKeysForText(transaction.startState) ? [] : transaction;
  }),
];
