import {
  Annotation,
  EditorState,
  type Extension,
  Prec,
  StateField,
  type Transaction,
} from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { isForInputMethod } from '../../../../public/input-method.js';
import { areKeysForText, changesWords, isWritingKey } from '../key-owner.js';
import { documentLoadedEffect, isAnswer } from '../late-insertion.js';
import { previewsAt } from '../previews/live-previews.js';
import { replacementsOf } from '../text-changes.js';
import { isGap } from '../text-structure.js';
import { roomBesideBlock } from './block-edges.js';
import { placeOfWords, type Room, roomForLines, roomForMarker, roomForText } from './room.js';

/** At its end such a line is what it looks like. */
const RULE_OR_NUMBER = /^[\s>]*(?:\d+|([-*_])\1{2,})\s*$/;

const ITEM = /^[\s>]*(?:[-+*]|\d+[.)])\s/;

/** The line is made for what is being written. */
const isRoom = Annotation.define<true>();

/** Whatever brings lines or takes them leaves the cursor beside others, as if it had gone there. */
const WAYS_THERE = ['undo', 'redo', 'delete.cut', 'delete.selection', 'input.paste', 'move'];

/**
 * How the cursor got where it is: by going there, with a line break, or with the words beside it. Those that
 * began on an empty line may be taken back, and others written there.
 */
const arrival = StateField.define<'went' | 'began' | 'opened' | 'wrote'>({
  create: () => 'went',
  update(before, transaction) {
    const { docChanged, changes, selection, startState, newDoc } = transaction;
    if (transaction.annotation(isRoom)) return before;
    const isOther = transaction.effects.some((effect) => effect.is(documentLoadedEffect));
    if (isOther || WAYS_THERE.some((event) => transaction.isUserEvent(event))) return 'went';
    if (!docChanged) return selection ? 'went' : before;
    // What others write, or a tool elsewhere, brings the cursor nowhere.
    const isOwn = changesWords(transaction) && changes.touchesRange(startState.selection.main.head);
    if (!isOwn) return before;
    if (newDoc.lines !== startState.doc.lines) return 'opened';
    const { head } = startState.selection.main;
    const isBegun = before === 'began' || isOwnLine(startState, head);
    // Blanks and ">" say first what the text belongs to.
    const isMargin = isGap(newDoc.lineAt(changes.mapPos(head)).text);
    return isBegun && (!isMargin || transaction.isUserEvent('delete')) ? 'began' : 'wrote';
  },
});

const hasWritten = (state: EditorState): boolean =>
  ['began', 'wrote'].includes(state.field(arrival));

/** Whether a text is written on an empty line that was there before. */
function isOwnLine(state: EditorState, place: number): boolean {
  const way = state.field(arrival);
  const { text } = state.doc.lineAt(place);
  return way === 'began' ? !ITEM.test(text) : way === 'went' && isGap(text);
}

/** The text that a key is about to write; null for other keys. */
function textOf(event: KeyboardEvent, state: EditorState): string | null {
  if (event.key === 'Enter') {
    const { head } = state.selection.main;
    const { text, to } = state.doc.lineAt(head);
    return hasWritten(state) && head === to && RULE_OR_NUMBER.test(text) ? '\n' : null;
  }
  const isComment = event.key === '/' && (event.ctrlKey || event.metaKey);
  if (!isComment && !isWritingKey(event)) return null;
  return event.key.length === 1 ? event.key : 'a';
}

/**
 * Whether what is selected has to go before a key writes in its place: browsers do not type over what only a
 * preview shows, and an input method would begin anew where lines come or go beside its first letter.
 */
function goesBeforeText(event: KeyboardEvent, state: EditorState): boolean {
  const { from, to, empty } = state.selection.main;
  if (empty || !isWritingKey(event)) return false;
  const isComposed = isForInputMethod(event) || event.key === 'Dead';
  const isOverLines = isComposed && state.sliceDoc(from, to).includes('\n');
  return isOverLines || previewsAt(state, from, to).length > 0;
}

const isForText = (state: EditorState): boolean =>
  !state.readOnly && state.selection.ranges.length === 1 && areKeysForText(state);

/**
 * Browsers type nothing where there is no line, so it has to be there before the text is. Answers whether a
 * block is beside it.
 */
function makeRoom(view: EditorView, text: string): boolean {
  const { state } = view;
  const { head, empty } = state.selection.main;
  if (!empty || !isForText(state)) return false;
  // Behind what is being written there may be more of it.
  const place = placeOfWords(state, head, text);
  const beside = hasWritten(state) ? null : roomBesideBlock(state, place, text);
  const room = beside ?? roomForText(state, place, text, { isOwn: isOwnLine(state, place) });
  if (!room && place === head) return false;
  view.dispatch({
    changes: room ? [room.above, room.below] : [],
    selection: { anchor: room ? room.above.from + room.above.insert.length : place },
    userEvent: 'input.type',
    annotations: isRoom.of(true),
    filter: false,
  });
  return beside !== null;
}

function makeRoomForKey(event: KeyboardEvent, view: EditorView): void {
  const text = textOf(event, view.state);
  if (text === null || !isForText(view.state)) return;
  if (goesBeforeText(event, view.state)) {
    view.dispatch(view.state.replaceSelection(''), { userEvent: 'input.type' });
  }
  const isBeside = makeRoom(view, text);
  // A line begins with words.
  if (isBeside && text === ' ') event.preventDefault();
}

/** What an insertion needs that no key has made room for. */
function roomForInsertion(transaction: Transaction, place: number, text: string): Room | null {
  const { startState: state } = transaction;
  const isTyped = transaction.isUserEvent('input.type');
  const isPasted = ['input.paste', 'input.drop'].some((event) => transaction.isUserEvent(event));
  const beside = isTyped && hasWritten(state) ? null : roomBesideBlock(state, place, text);
  if (beside || (!isTyped && !isPasted) || /^\s*\n\s*$/.test(text)) return beside;
  const ofText = roomForText(state, place, text, { isOwn: isOwnLine(state, place) });
  if (ofText) return ofText;
  if (isTyped) return roomForMarker(state, place, text);
  // An answer has its lines already.
  return transaction.annotation(isAnswer) ? null : roomForLines(state, place, text);
}

/** What comes without a key, as from the clipboard, gets lines of its own too. */
const roomIsMade = EditorState.transactionFilter.of((transaction) => {
  const [edit, ...others] = changesWords(transaction) ? replacementsOf(transaction.changes) : [];
  if (!edit || others.length > 0 || edit.from < edit.to) return transaction;
  const room = roomForInsertion(transaction, edit.from, edit.insert);
  if (!room) return transaction;
  const { above, below } = room;
  const isLineThere = edit.insert.trim() === '' && above.insert.includes('\n');
  if (above.to === edit.from && !isLineThere) {
    return [{ changes: above }, transaction, { changes: below }];
  }
  // Enter adds no other one.
  const insert = isLineThere ? '' : edit.insert;
  return {
    changes: [above, { from: above.to, insert }, below],
    selection: { anchor: above.from + above.insert.length + insert.length },
    scrollIntoView: true,
    userEvent: 'input',
  };
});

export const textHasOwnLines: Extension = [
  arrival,
  Prec.high(EditorView.domEventHandlers({ keydown: makeRoomForKey })),
  // In Safari an input method writes before its key is told, and elsewhere handwriting has none.
  EditorView.domEventObservers({
    compositionstart(_event, view) {
      // A line that is made before a block may stand right below a text.
      if (makeRoom(view, 'a')) makeRoom(view, 'a');
    },
  }),
  roomIsMade,
];
