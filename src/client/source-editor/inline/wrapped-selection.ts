import { EditorSelection } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { whatStandsAt } from '../text-structure.js';
import { markableWords } from './marks-beside-letters.js';

/** Typed twice, a star makes words bold, and a tilde strikes them out. */
const MARKS = new Set(['*', '_', '~', '`']);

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
    const words = markableWords(state, range);
    const changes = [words.from, words.to].map((place) => ({ from: place, insert: mark }));
    return { changes, range: EditorSelection.range(words.from + 1, words.to + 1) };
  });
  view.dispatch(change, { scrollIntoView: true, userEvent: 'input.type' });
  return true;
});
