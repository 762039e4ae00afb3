import {
  EditorState,
  type Extension,
  type Transaction,
  type TransactionSpec,
} from '@codemirror/state';
import { publishedLines } from '../../../content/markdown/published-lines.js';
import type { TextRange } from '../../../types/source-lines.js';
import { insertedBlock } from '../blocks/block-insertion.js';
import { writtenAfterDeletion } from '../blocks/kept-blocks.js';
import { outsideMarks } from '../inline/hidden-marks.js';
import { changesWords } from '../key-owner.js';
import { isAnswer } from '../late-insertion.js';
import { withGap } from '../line-moves.js';
import { longerFences } from '../markers/code-lines.js';
import { wholeLines, wordsOfLines } from '../markers/whole-lines.js';
import { previewsAt } from '../previews/live-previews.js';
import { replacementsOf, type TextReplacement } from '../text-changes.js';
import { isHeading, isQuote, whatStandsAt } from '../text-structure.js';
import { copiedLinesAreWhole, textByItself } from './copied-text.js';
import { fittingLines } from './fitting-lines.js';
import { pastedItems, pastedWordsAndItems } from './pasted-items.js';
import { broughtBack, takenText, wholeCutBefore } from './taken-text.js';

/** Pasting over something is deleting it, then pasting; and dragging is cutting, then pasting. */
const MOVED = ['delete.cut', 'input.paste'] as const;

/** Whether a place is among the words of its line, or right behind a blank, where more of them follow. */
function isAmongWords(state: EditorState, position: number): boolean {
  const { line, wordsFrom, isLiteral } = whatStandsAt(state, position);
  if (isLiteral || position <= wordsFrom) return isLiteral;
  return (
    state.sliceDoc(position, line.to).trim() !== '' ||
    /\s$/.test(state.sliceDoc(wordsFrom, position))
  );
}

/** Whole lines go with their markers when they are dragged, and stand by themselves beside others. */
function dragged(transaction: Transaction, gone: TextRange, edit: TextReplacement) {
  const { startState: state } = transaction;
  const isHidden = previewsAt(state, edit.from).some(
    ({ from, to }) => from < edit.from && edit.from < to,
  );
  if (isHidden) return [];
  const lines = wholeLines(state, gone);
  const taken = lines ? withGap(state, lines) : gone;
  const isJoined = isAmongWords(state, edit.from);
  if (isJoined && !edit.insert.includes('\n')) {
    const changes = state.changes([taken, edit]);
    const [anchor, head] = [changes.mapPos(edit.from, -1), changes.mapPos(edit.from, 1)];
    return { changes, selection: { anchor, head }, userEvent: 'move.drop' };
  }
  if (!lines && !edit.insert.includes('\n')) return transaction;
  const insert =
    lines && !isJoined ? textByItself(state, lines).replace(/\n?$/, '\n') : edit.insert;
  // Lines break no marks that hide beside their place.
  const place = outsideMarks(state, edit.from);
  return writtenAfterDeletion(state, taken, { from: place, to: place, insert }, MOVED);
}

/** Lines are pasted after what is selected has gone, and words take the place of words. */
function pastedOver(transaction: Transaction, gone: TextRange, edit: TextReplacement) {
  const { startState: state } = transaction;
  const { insert } = edit;
  const isSame = insert === textByItself(state, gone);
  const areLines = `${insert}${state.sliceDoc(gone.from, gone.to)}`.includes('\n');
  if (!isSame && !areLines && !wholeLines(state, gone)) return transaction;
  const taken = insert.endsWith('\n') ? gone : wordsOfLines(state, gone);
  return writtenAfterDeletion(state, taken, { ...taken, insert }, MOVED);
}

/** Whether a text is lines by itself: before words all blocks are, and behind them also a component. */
const areWholeLines = (text: string, isBefore: boolean): boolean => {
  const [block = ''] = publishedLines(text).blocks;
  return text.endsWith('\n') || (isBefore ? block !== 'paragraph' : block.endsWith('component'));
};

/** Where whole lines become blocks beside a paragraph or a heading that the cursor begins or ends. */
function placeOfBlocks(state: EditorState, { from, insert }: TextReplacement): number | null {
  const { line, markers, around, wordsFrom } = whatStandsAt(state, from);
  const isBefore = from <= wordsFrom && wordsFrom < line.to;
  if (!areWholeLines(insert, isBefore) || isAmongWords(state, from)) return null;
  if (from > wordsFrom) return from;
  const marker = markers.findLast(({ block }) => !isQuote(block));
  const isStart = around.some(
    ({ name, from: start }) => name === 'Paragraph' && line.from <= start,
  );
  if (marker) return isHeading(marker.block) ? marker.from : null;
  return from === wordsFrom && isStart ? from : null;
}

function pastedBlocks(state: EditorState, edit: TextReplacement) {
  const place = placeOfBlocks(state, edit);
  if (place === null) return null;
  return insertedBlock(state, place, edit.insert.replace(/^\n+/, '').trimEnd());
}

/** All words of a line that were cut come elsewhere as if the line had been dragged there. */
function movedLine(state: EditorState, edit: TextReplacement): TransactionSpec | null {
  const cut = wholeCutBefore(state, edit);
  if (!cut) return null;
  const { back, before, lines } = cut;
  const place = back.mapPos(edit.from);
  const words = { from: place, to: place, insert: edit.insert };
  // A cut would be remembered as that of what is selected, which is elsewhere by now.
  const moved = writtenAfterDeletion(before, lines, words, ['delete.line', 'input.drop']);
  return moved.changes.empty ? null : { ...moved, changes: back.compose(moved.changes) };
}

/** Word processors copy a list so. It would be code, for its bullets are no markers. */
const BULLETS = /^(?:[ \t]+[•◦▪][ \t].*(?:\n|$))+$/;

const withMarkers = (text: string): string =>
  BULLETS.test(text) ? text.replace(/^([ \t]+)./gm, '$1-') : text;

/** Pastes where nothing is selected. */
function pastedAt(state: EditorState, copied: TextReplacement): TransactionSpec | null {
  const back = movedLine(state, copied) ?? broughtBack(state, copied);
  if (back) return back;
  const { line, wordsFrom, containers, isLiteral } = whatStandsAt(state, copied.from);
  const edit = isLiteral ? copied : { ...copied, insert: withMarkers(copied.insert) };
  const whole =
    pastedItems(state, edit) ?? pastedWordsAndItems(state, edit) ?? pastedBlocks(state, edit);
  if (whole) return whole;
  // Whole lines and blocks come above the words that the cursor stands before.
  const isAbove =
    edit.from === wordsFrom && wordsFrom < line.to && areWholeLines(edit.insert, true);
  const from = isAbove ? line.from : edit.from;
  // At the end of an item another line break would set those below apart.
  const isEnd = edit.from === line.to && line.text !== '' && containers.length > 0 && !isLiteral;
  const text = isAbove || isEnd ? edit.insert.replace(/\n?$/, isAbove ? '\n' : '') : edit.insert;
  const insert = fittingLines(state, from, text);
  const fences = longerFences(state, from, insert);
  if (insert === copied.insert && from === edit.from && fences.length === 0) return null;
  const anchor = from + insert.length + (fences[0]?.insert.length ?? 0);
  return { changes: [{ from, insert }, ...fences], selection: { anchor }, scrollIntoView: true };
}

/** What is pasted or dropped begins its lines as those around it do, and goes on with their list. */
const linesFit = EditorState.transactionFilter.of((transaction) => {
  const { startState: state, changes } = transaction;
  const isPut = ['input.paste', 'input.drop', 'move.drop'].some((event) =>
    transaction.isUserEvent(event),
  );
  if (!isPut || !changesWords(transaction) || transaction.annotation(isAnswer)) return transaction;
  const edits = replacementsOf(changes);
  const edit = edits.find(({ insert }) => insert !== '');
  const gone = edits.find(({ from, to }) => from < to);
  if (!edit || edits.some((each) => each !== edit && each !== gone)) return transaction;
  const isDragged = transaction.isUserEvent('move.drop');
  // Dropped where it was, a text stays.
  if (isDragged && gone === edit) return [];
  if (gone) return (isDragged ? dragged : pastedOver)(transaction, gone, edit);
  const pasted = pastedAt(state, edit);
  return pasted ? { ...pasted, userEvent: 'input.paste' } : transaction;
});

/** Pasting knows what was copied and cut. */
export const pastesFit: Extension = [copiedLinesAreWhole, takenText, linesFit];
