import {
  type ChangeSet,
  type EditorState,
  StateField,
  type Transaction,
  type TransactionSpec,
} from '@codemirror/state';
import type { TextRange } from '../../../types/source-lines.js';
import { movesBlocks } from '../edit-steps.js';
import { markedWordsAt } from '../inline/marked-words.js';
import { documentLoadedEffect } from '../late-insertion.js';
import { withGap } from '../line-moves.js';
import { wholeLines } from '../markers/whole-lines.js';
import { type TextReplacement, touches } from '../text-changes.js';
import { whatStandsAt } from '../text-structure.js';
import { textByItself } from './copied-text.js';

/** What was cut last, and how the text becomes again what it was with it. */
interface TakenText {
  /** As it was copied. */
  readonly text: string;
  readonly place: number;
  readonly back: ChangeSet;
  /** Behind it, when it is back. */
  readonly end: number;
}

function textCutBy({ startState: state }: Transaction): string {
  const { main } = state.selection;
  // With nothing selected it is the cursor's line.
  return main.empty ? `${state.doc.lineAt(main.head).text}\n` : textByItself(state, main);
}

export const takenText = StateField.define<TakenText | null>({
  create: () => null,
  update(taken, transaction) {
    const { startState, changes, newSelection, docChanged } = transaction;
    if (transaction.isUserEvent('delete.cut') && startState.selection.ranges.length === 1) {
      return {
        text: textCutBy(transaction),
        place: newSelection.main.head,
        back: changes.invert(startState.doc),
        end: startState.selection.main.to,
      };
    }
    if (!docChanged || !taken) return taken;
    const isOtherDocument = transaction.effects.some((effect) => effect.is(documentLoadedEffect));
    if (isOtherDocument || touches(changes, taken.back)) return null;
    return {
      text: taken.text,
      place: changes.mapPos(taken.place),
      back: taken.back.map(changes),
      end: changes.map(taken.back).mapPos(taken.end),
    };
  },
});

/** Whether two places look the same: between them are blanks, or a mark. */
function lookTheSame(state: EditorState, place: number, other: number): boolean {
  const [from, to] = [Math.min(place, other), Math.max(place, other)];
  const { line, wordsFrom, isLiteral } = whatStandsAt(state, from);
  if (to > line.to || isLiteral) return from === to;
  const isMark = markedWordsAt(state, from).some(
    (words) =>
      (from === words.from && to === words.wordsFrom) ||
      (from === words.wordsTo && to === words.to),
  );
  return isMark || to <= wordsFrom || state.sliceDoc(from, to).trim() === '';
}

/** What was taken comes back to its place as if it had never gone. */
export function broughtBack(
  state: EditorState,
  { from, to, insert }: TextReplacement,
): TransactionSpec | null {
  const taken = state.field(takenText, false);
  if (!taken || from !== to || insert !== taken.text) return null;
  // A line is put above that of the cursor.
  const { head } = state.selection.main;
  const isPlace = from === head ? lookTheSame(state, from, taken.place) : head === taken.place;
  if (!isPlace) return null;
  return {
    changes: taken.back,
    selection: { anchor: taken.end },
    scrollIntoView: true,
    annotations: movesBlocks.of(true),
  };
}

/** A cut that is made anew, of whole lines. */
interface WholeCut {
  /** What takes the first one back. */
  readonly back: ChangeSet;
  readonly before: EditorState;
  readonly lines: TextRange;
}

/**
 * A cut leaves an emptied line for somebody to write there. When its words are pasted elsewhere, nothing of
 * that line was to stay.
 */
export function wholeCutBefore(
  state: EditorState,
  { from, insert }: TextReplacement,
): WholeCut | null {
  const taken = state.field(takenText, false);
  if (taken?.text !== insert) return null;
  const { back, place, end } = taken;
  const { line, wordsFrom, isLiteral } = whatStandsAt(state, place);
  const isThere = line.from <= from && from <= line.to;
  if (isThere || isLiteral || wordsFrom < line.to) return null;
  const { state: before } = state.update({ changes: back, filter: false });
  const lines = wholeLines(before, { from: back.mapPos(place, -1), to: end });
  return lines && { back, before, lines: withGap(before, lines) };
}
