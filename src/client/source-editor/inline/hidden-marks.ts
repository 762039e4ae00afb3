import { EditorSelection, EditorState, type SelectionRange } from '@codemirror/state';
import { editedPositions, previewsAt } from '../previews/live-previews.js';
import { type Place, whatStandsAt, wordsEndAt } from '../text-structure.js';
import { type MarkedWords, markedWordsAt } from './marked-words.js';

/** One end of what is selected, or the cursor. */
interface End extends Place {
  readonly position: number;
  /** Whether the line shows without its marks there. */
  readonly isHiding: boolean;
}

/** The place outside of hidden marks that looks the same as one inside. */
export function outsideMarks(
  state: EditorState,
  position: number,
  mayLeave: (words: MarkedWords) => boolean = () => true,
): number {
  let place = position;
  for (const words of markedWordsAt(state, position)) {
    if (!words.isHiding || !mayLeave(words)) continue;
    if (words.from <= place && place <= words.wordsFrom) place = words.from;
    else if (words.wordsTo <= place && place <= words.to) place = words.to;
  }
  return place;
}

/** Whether a cursor is put into the box of a task, which shows. */
const isInBox = (state: EditorState, { head, empty }: SelectionRange): boolean =>
  empty && /^[\s>]*(?:[-*+]|\d+[.)]) \[.?$/.test(state.sliceDoc(state.doc.lineAt(head).from, head));

/** Before the first word and behind the last one a line ends. */
function cursorPlace(state: EditorState, { position, wordsFrom }: End): number {
  if (position < wordsFrom) return wordsFrom;
  const place = outsideMarks(state, position);
  const isLineEdge = place === wordsFrom || place === wordsEndAt(state, position);
  const isBesideWords = markedWordsAt(state, position).some(
    (words) => position === words.wordsFrom || position === words.wordsTo,
  );
  return isLineEdge || !isBesideWords ? place : position;
}

/** Both marks of some words are selected, or none; and lines with their markers, or words. */
function selectedPlace(state: EditorState, end: End, other: End): number {
  const { position, line, wordsFrom } = end;
  const isLineStart = (one: End) => one.position <= (one.isHiding ? one.wordsFrom : one.line.from);
  if (isLineStart(end)) {
    return isLineStart(other) && line.from !== other.line.from ? line.from : wordsFrom;
  }
  const places = [outsideMarks(state, position), outsideMarks(state, other.position)];
  const isWholeLine = places.includes(wordsFrom) && places.includes(wordsEndAt(state, position));
  return outsideMarks(
    state,
    position,
    ({ from, to }) =>
      isWholeLine || (position < other.position ? to <= other.position : other.position <= from),
  );
}

function shownRange(
  state: EditorState,
  range: SelectionRange,
  isHidingAt: (position: number) => boolean,
): SelectionRange {
  const endAt = (position: number): End => {
    const place = whatStandsAt(state, position);
    return { ...place, position, isHiding: !place.isLiteral && isHidingAt(position) };
  };
  const [anchor, head] = [endAt(range.anchor), endAt(range.head)];
  const placeOf = (end: End, other: End) => {
    if (!end.isHiding) return end.position;
    return range.empty ? cursorPlace(state, end) : selectedPlace(state, end, other);
  };
  const shown = EditorSelection.range(
    placeOf(anchor, head),
    placeOf(head, anchor),
    range.goalColumn,
  );
  return shown.anchor === range.anchor && shown.head === range.head ? range : shown;
}

/**
 * Who clicks, selects or comes into a line without its marks means what is seen there. Where the cursor
 * is already the marks show, and every place beside them can be reached.
 */
export const hiddenMarksAreNoPlaces = EditorState.transactionFilter.of((transaction) => {
  const { startState: state, selection, docChanged } = transaction;
  if (!selection || docChanged || !transaction.isUserEvent('select')) return transaction;
  const { doc } = state;
  const { main } = selection;
  const isAll = main.from === 0 && main.to === doc.length;
  const isPress = transaction.isUserEvent('select.pointer');
  if (isPress ? isInBox(state, main) : isAll) return transaction;

  const edited = new Set(editedPositions(state).map((position) => doc.lineAt(position).number));
  const isHidingAt = (position: number) =>
    !edited.has(doc.lineAt(position).number) && previewsAt(state, position).length === 0;
  const ranges = selection.ranges.map((range) => shownRange(state, range, isHidingAt));
  if (ranges.every((range, index) => range === selection.ranges[index])) return transaction;
  return [transaction, { selection: EditorSelection.create(ranges, selection.mainIndex) }];
});
