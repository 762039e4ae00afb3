import { EditorSelection, EditorState, type Extension, Prec, Transaction } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import type { TextRange } from '../../../types/source-lines.js';
import { areKeysForText, changesWords, isWritingKey } from '../key-owner.js';
import { previewsAt } from '../previews/live-previews.js';
import { replacementsOf } from '../text-changes.js';
import { type Place, whatStandsAt } from '../text-structure.js';

/** Whether a line is code or data, and does not begin it. */
const isInsideLiteral = ({ isLiteral, around, wordsFrom }: Place): boolean =>
  isLiteral && !around.some(({ name, from }) => name === 'FencedCode' && from === wordsFrom);

/** What a selected stretch means: whole lines with their markers, or words up to those of another line. */
export function meantStretch(state: EditorState, { from, to }: TextRange): TextRange {
  const [first, below] = [whatStandsAt(state, from), whatStandsAt(state, to)];
  if (isInsideLiteral(first) || from >= below.line.from || to > below.wordsFrom)
    return { from, to };
  if (from > first.wordsFrom) return { from, to: below.wordsFrom };
  return { from: first.line.from, to: below.line.from };
}

/** The lines that have all their words in a stretch, up to the next one; null where it parts some. */
export function wholeLines(state: EditorState, stretch: TextRange): TextRange | null {
  const { from, to } = meantStretch(state, stretch);
  const place = whatStandsAt(state, from);
  if (isInsideLiteral(place) || from > place.wordsFrom) return null;
  const last = state.doc.lineAt(to);
  if (place.line.to < to && to === last.from) return { from, to };
  const isPart = state.sliceDoc(to, last.to).trim() !== '';
  return isPart ? null : { from: place.line.from, to: Math.min(last.to + 1, state.doc.length) };
}

/**
 * What a text without a line break takes the place of where whole lines are selected: they keep their first
 * marker, and stay apart from those below.
 */
export function wordsOfLines(state: EditorState, { from, to }: TextRange): TextRange {
  const lines = wholeLines(state, { from, to });
  if (lines?.to !== state.doc.lineAt(to).from) return { from, to };
  const { wordsFrom } = whatStandsAt(state, from);
  const end = wordsFrom + state.sliceDoc(wordsFrom, lines.to).trimEnd().length;
  return previewsAt(state, end).length > 0 ? { from, to } : { from: wordsFrom, to: end };
}

/** Input methods write where the browser is, so the selection has to be right before. */
const linesAreWrittenAnew = Prec.highest(
  EditorView.domEventHandlers({
    keydown(event, view) {
      const { state } = view;
      const { main } = state.selection;
      if (main.empty || !isWritingKey(event) || !areKeysForText(state)) return;
      const { from, to } = wordsOfLines(state, main);
      if (from !== main.from || to !== main.to) {
        view.dispatch({ selection: { anchor: from, head: to } });
      }
    },
  }),
);

/** Who selects from the first words of a line on selects lines, wherever the words of the others begin. */
const linesAreSelectedWhole = EditorState.transactionFilter.of((transaction) => {
  const { startState: state, selection, docChanged } = transaction;
  const { anchor, head, goalColumn, empty } = (selection ?? state.selection).main;
  // Only keys that move up and down keep a column.
  const isByKey = goalColumn !== undefined && !transaction.isUserEvent('select.pointer');
  if (!selection || docChanged || empty || !isByKey) return transaction;
  const before = state.selection.main.head;
  const isStart = (position: number) => position <= whatStandsAt(state, position).wordsFrom;
  const { line, wordsFrom, isLiteral } = whatStandsAt(state, head);
  const isSameLine = line.from <= before && before <= line.to;
  if (isLiteral || isSameLine || !isStart(anchor) || !isStart(before)) return transaction;
  return [transaction, { selection: EditorSelection.range(anchor, wordsFrom, goalColumn) }];
});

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
export const selectedLinesAreWhole: Extension = [
  linesAreWrittenAnew,
  linesAreSelectedWhole,
  markersGoWithLines,
];
