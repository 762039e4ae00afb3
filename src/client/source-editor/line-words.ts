import { EditorSelection, type EditorState, type Extension, Prec } from '@codemirror/state';
import {
  type Command,
  EditorView,
  type KeyBinding,
  keymap,
  type MouseSelectionStyle,
} from '@codemirror/view';
import { whatStandsAt } from './text-structure.js';

/** To the first word of a line, and from there to its start; a wrapped line is first left row by row. */
function goToWords({ isSelecting }: { readonly isSelecting: boolean }): Command {
  return (view) => {
    const ranges = view.state.selection.ranges.map((range) => {
      const { line, wordsFrom } = whatStandsAt(view.state, range.head);
      const row = view.moveToLineBoundary(range, false).head;
      const isInRow = row > wordsFrom && row < range.head;
      const start = range.head === wordsFrom ? line.from : wordsFrom;
      const head = isInRow ? row : start;
      return EditorSelection.range(isSelecting ? range.anchor : head, head);
    });
    const selection = EditorSelection.create(ranges, view.state.selection.mainIndex);
    view.dispatch({ selection, scrollIntoView: true, userEvent: 'select' });
    return true;
  };
}

function wordsOfLine(state: EditorState, position: number) {
  const { line, wordsFrom } = whatStandsAt(state, position);
  return EditorSelection.range(wordsFrom, line.to);
}

/** A triple click selects the words of a line: without its marker and its end, what is typed stays there. */
function selectWords(view: EditorView, event: MouseEvent): MouseSelectionStyle | null {
  if (event.button !== 0 || event.detail !== 3) return null;
  const positionOf = ({ clientX: x, clientY: y }: MouseEvent) => view.posAtCoords({ x, y }, false);
  let pressed = positionOf(event);
  return {
    update({ changes }) {
      pressed = changes.mapPos(pressed);
    },
    get(current, isExtended) {
      const { state } = view;
      const anchor = isExtended ? state.selection.main.anchor : pressed;
      const [one, other] = [wordsOfLine(state, anchor), wordsOfLine(state, positionOf(current))];
      return EditorSelection.single(Math.min(one.from, other.from), Math.max(one.to, other.to));
    },
  };
}

const wordKeys: Pick<KeyBinding, 'run' | 'shift'> = {
  run: goToWords({ isSelecting: false }),
  shift: goToWords({ isSelecting: true }),
};

/** What leads to the start of a line leads to its words first. */
export const linesBeginWithWords: Extension = [
  Prec.high(
    keymap.of([
      { key: 'Home', ...wordKeys },
      { mac: 'Cmd-ArrowLeft', ...wordKeys },
    ]),
  ),
  EditorView.mouseSelectionStyle.of(selectWords),
];
