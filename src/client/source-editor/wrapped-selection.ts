import { EditorSelection } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { whatStandsAt } from './text-structure.js';

/** Typed twice, a star makes words bold. */
const MARKS = new Set(['*', '`']);

/** Marks that are typed over words within one line go around them, and not in their place. */
export const marksGoAroundWords = EditorView.inputHandler.of((view, from, to, mark) => {
  const { state } = view;
  const { ranges, main } = state.selection;
  if (!MARKS.has(mark) || view.compositionStarted || from !== main.from || to !== main.to)
    return false;
  const isWords = ranges.every(
    (range) =>
      /^.*\S.*$/.test(state.sliceDoc(range.from, range.to)) &&
      !whatStandsAt(state, range.from).isLiteral,
  );
  if (!isWords) return false;
  const change = state.changeByRange((range) => {
    const text = state.sliceDoc(range.from, range.to);
    // Beside a blank a mark means nothing.
    const start = range.from + text.search(/\S/);
    const end = start + text.trim().length;
    const changes = [start, end].map((at) => ({ from: at, insert: mark }));
    return { changes, range: EditorSelection.range(start + 1, end + 1) };
  });
  view.dispatch(change, { scrollIntoView: true, userEvent: 'input.type' });
  return true;
});
