import { EditorState, type Extension, Prec, Transaction } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import type { TextRange } from '../../../types/source-lines.js';
import { replacementsOf } from '../text-changes.js';
import { areKeysForText, changesWords, isWritingKey } from '../key-owner.js';
import { previewsAt } from '../previews/live-previews.js';
import { whatStandsAt } from '../text-structure.js';

/**
 * Whole lines that are written over keep their first marker, and stay apart from an empty line or a marker
 * below.
 */
function selectWordsOfLines(view: EditorView): void {
  const { state } = view;
  const { from, to, empty } = state.selection.main;
  if (empty || !areKeysForText(state)) return;
  const [first, below] = [whatStandsAt(state, from), whatStandsAt(state, to)];
  const isWhole = from <= first.wordsFrom && to === below.line.from;
  if (!isWhole || first.isLiteral || (to === below.wordsFrom && to < below.line.to)) return;
  const head = first.wordsFrom + state.sliceDoc(first.wordsFrom, to).trimEnd().length;
  if (previewsAt(state, head).length > 0) return;
  view.dispatch({ selection: { anchor: first.wordsFrom, head } });
}

/** Input methods write where the browser is, so the selection has to be right before. */
const linesAreWrittenAnew = Prec.highest(
  EditorView.domEventHandlers({
    keydown(event, view) {
      if (isWritingKey(event)) selectWordsOfLines(view);
    },
    paste({ clipboardData }, view) {
      if (!clipboardData?.getData('text/plain').endsWith('\n')) selectWordsOfLines(view);
    },
  }),
);

/** Whole lines go with their markers, and a marker below goes when its words join those above. */
function meantStretch(state: EditorState, { from, to }: TextRange): TextRange {
  const [first, below] = [whatStandsAt(state, from), whatStandsAt(state, to)];
  if (first.isLiteral || from >= below.line.from || to > below.wordsFrom) return { from, to };
  if (from > first.wordsFrom) return { from, to: below.wordsFrom };
  return to < below.wordsFrom || to === below.line.from
    ? { from: first.line.from, to: below.line.from }
    : { from, to };
}

const markersGoWithLines = EditorState.transactionFilter.of((transaction) => {
  const { startState: state, changes, scrollIntoView } = transaction;
  const { main, ranges } = state.selection;
  const isDeletion = transaction.isUserEvent('delete') && changesWords(transaction);
  if (!isDeletion || main.empty || ranges.length > 1) return transaction;
  const [edit, ...others] = replacementsOf(changes);
  if (edit?.from !== main.from || edit.to !== main.to || others.length > 0) return transaction;
  const meant = meantStretch(state, main);
  if (meant.from === main.from && meant.to === main.to) return transaction;
  const userEvent = transaction.annotation(Transaction.userEvent) ?? 'delete';
  return { changes: meant, selection: { anchor: meant.from }, scrollIntoView, userEvent };
});

/** What is selected over several lines takes whole lines with their markers along, and no other marks. */
export const selectedLinesAreWhole: Extension = [linesAreWrittenAnew, markersGoWithLines];
