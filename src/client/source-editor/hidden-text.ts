import {
  EditorSelection,
  EditorState,
  type Extension,
  type SelectionRange,
  type Text,
} from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { changesWords, keepKeys } from './key-owner.js';
import { type PreviewRange, previewsAt } from './previews/live-previews.js';
import { replacementsOf, type TextReplacement } from './text-changes.js';

const isTable = ({ type }: PreviewRange): boolean => type === 'table';

/** How a selection gets past previews. */
interface Passing {
  readonly isPassed: (preview: PreviewRange) => boolean;
  /** Forward when positive, backward when negative, else to the nearer edge. */
  readonly direction: number;
}

/** The next line beside a preview, or its edge where there is no such line. */
function pastPreviews(state: EditorState, start: number, { isPassed, direction }: Passing): number {
  let position = start;
  let isForward = direction > 0;
  for (;;) {
    const preview = previewsAt(state, position).find(isPassed);
    if (!preview) return position;
    if (position === start && direction === 0) isForward = position > preview.from;
    position = isForward ? preview.to + 1 : preview.from - 1;
    if (position < 0) return preview.from;
    if (position > state.doc.length) return preview.to;
  }
}

function selectionBesidePreviews(
  state: EditorState,
  selection: EditorSelection,
  passingOf: (position: number, range: SelectionRange) => Passing,
): EditorSelection {
  const ranges = selection.ranges.map((range) => {
    const anchor = pastPreviews(state, range.anchor, passingOf(range.anchor, range));
    const head = pastPreviews(state, range.head, passingOf(range.head, range));
    const isBeside = anchor === range.anchor && head === range.head;
    return isBeside ? range : EditorSelection.range(anchor, head);
  });
  return ranges.every((range, index) => range === selection.ranges[index])
    ? selection
    : EditorSelection.create(ranges, selection.mainIndex);
}

const selectionsPassTables = EditorState.transactionFilter.of((transaction) => {
  const { startState, selection, docChanged } = transaction;
  if (!selection || docChanged) return transaction;
  const isPress = transaction.isUserEvent('select.pointer');
  const before = startState.selection.main.head;
  const beside = selectionBesidePreviews(
    startState,
    selection,
    (position, { anchor, head, empty }) => {
      if (!isPress) return { isPassed: isTable, direction: position - before };
      if (empty) return { isPassed: isTable, direction: 0 };
      // No preview turns into text, and moves all below, while the pointer is dragged over it.
      return { isPassed: () => true, direction: position - (position === head ? anchor : head) };
    },
  );
  return beside === selection ? transaction : [transaction, { selection: beside }];
});

/** Entering Live mode, undo and loaded texts can leave the cursor where no filter was asked. */
const tablesAreLeft = EditorView.updateListener.of(({ view, state }) => {
  const passing = { isPassed: isTable, direction: 0 };
  const beside = selectionBesidePreviews(state, state.selection, () => passing);
  if (beside !== state.selection) view.dispatch({ selection: beside, effects: keepKeys(state) });
});

/** Tables are edited in their preview, so the cursor walks over them. */
export const tablesAreWalkedOver: Extension = [selectionsPassTables, tablesAreLeft];

/** Whether the preview's lines stay as they are and by themselves, or all go. */
function sparesPreview(doc: Text, { from, to, insert }: TextReplacement, preview: PreviewRange) {
  if (to < preview.from || from > preview.to) return true;
  if (from <= preview.from && to >= preview.to) return true;
  if (to === preview.from) return /^$|\n$/.test(doc.sliceString(from - 1, from) + insert);
  return from === preview.to && /^$|^\n/.test(insert + doc.sliceString(to, to + 1));
}

/** Keys beside a preview never change the text behind it, which nobody sees. */
export const previewsAreSpared = EditorState.transactionFilter.of((transaction) => {
  const { startState: state, changes } = transaction;
  if (!changesWords(transaction)) return transaction;
  const isHarmed = replacementsOf(changes).some((edit) =>
    previewsAt(state, edit.from, edit.to).some(
      (preview) => !sparesPreview(state.doc, edit, preview),
    ),
  );
  return isHarmed ? [] : transaction;
});
