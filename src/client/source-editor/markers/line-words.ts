import {
  EditorSelection,
  EditorState,
  type Extension,
  Prec,
  type SelectionRange,
  StateField,
} from '@codemirror/state';
import {
  type Command,
  EditorView,
  type KeyBinding,
  keymap,
  type MouseSelectionStyle,
} from '@codemirror/view';
import { closestElement } from '../closest-element.js';
import { outsideMarks } from '../inline/hidden-marks.js';
import { markedWordsAt } from '../inline/marked-words.js';
import { areKeysForText, isWritingKey } from '../key-owner.js';
import { whatStandsAt, wordsEndAt } from '../text-structure.js';
import { markedPlace } from './marker-changes.js';

/** Whether the cursor came to its place by Home: many press it where a line begins, to be sure. */
const isHomePressed = StateField.define<boolean>({
  create: () => false,
  update: (isPressed, transaction) =>
    transaction.selection || transaction.docChanged
      ? transaction.isUserEvent('select.home')
      : isPressed,
});

/** Whether a line is one row, but for marks that show only while the cursor is in it. */
function isOneRow(view: EditorView, position: number): boolean {
  const line = closestElement(view.domAtPos(position).node, '.cm-line');
  if (!line) return true;
  const words = line.ownerDocument.createRange();
  words.selectNodeContents(line);
  view.dom.toggleAttribute('data-marks-hidden', true);
  const [first, ...others] = words.getClientRects();
  view.dom.toggleAttribute('data-marks-hidden', false);
  return others.every(({ top }) => top < (first?.bottom ?? Infinity));
}

/** Where the words before a place begin, in its row of a wrapped line or in the line. */
function wordsStart(view: EditorView, range: SelectionRange): number {
  const { wordsFrom } = whatStandsAt(view.state, range.head);
  if (isOneRow(view, range.head)) return wordsFrom;
  const row = outsideMarks(view.state, view.moveToLineBoundary(range, false).head);
  return row > wordsFrom && row < range.head ? row : wordsFrom;
}

/** The first word of a row, then of its line, and pressed again the line's start. */
function homeOf(view: EditorView, range: SelectionRange): number {
  const { state } = view;
  const start = wordsStart(view, range);
  const isAgain = start === range.head && state.field(isHomePressed);
  return isAgain ? state.doc.lineAt(start).from : start;
}

/** The end of a row, and pressed again that of its line. */
function endOf(view: EditorView, range: SelectionRange): number {
  const { to } = view.state.doc.lineAt(range.head);
  if (isOneRow(view, range.head)) return to;
  const row = view.moveToLineBoundary(range, true).head;
  return row === range.head ? to : outsideMarks(view.state, row);
}

/** Keys that lead to a place in the cursor's line, and with Shift select what is between. */
function keysTo(
  placeOf: typeof homeOf,
  { side, userEvent }: { readonly side: -1 | 1; readonly userEvent: string },
): Pick<KeyBinding, 'run' | 'shift'> {
  const command =
    (isSelecting: boolean): Command =>
    (view) => {
      const { ranges, mainIndex } = view.state.selection;
      const moved = ranges.map((range) => {
        const head = placeOf(view, range);
        const anchor = isSelecting ? range.anchor : head;
        // Where one row ends the next one begins.
        return EditorSelection.range(anchor, head, undefined, undefined, side);
      });
      const selection = EditorSelection.create(moved, mainIndex);
      view.dispatch({ selection, scrollIntoView: true, userEvent });
      return true;
    };
  return { run: command(false), shift: command(true) };
}

/** To the first word of the text, which may have a marker before it. */
const goToFirstWord: Command = (view) => {
  const { wordsFrom } = whatStandsAt(view.state, 0);
  view.dispatch({ selection: { anchor: wordsFrom }, scrollIntoView: true, userEvent: 'select' });
  return true;
};

/** Deletes what stands before the cursor in its row, but no marker. */
const deleteToWords: Command = (view) => {
  const { state } = view;
  const { main, ranges } = state.selection;
  const from = wordsStart(view, main);
  if (state.readOnly || ranges.length > 1 || !main.empty || from >= main.head) return false;
  view.dispatch({
    changes: { from, to: main.head },
    scrollIntoView: true,
    userEvent: 'delete.backward',
  });
  return true;
};

function wordsOfLine(state: EditorState, position: number) {
  const { wordsFrom } = whatStandsAt(state, position);
  return EditorSelection.range(wordsFrom, wordsEndAt(state, position));
}

/** A word without the underscores that mark it, which count as letters. */
function wordWithoutMarks(state: EditorState, position: number): SelectionRange {
  const word = state.wordAt(position) ?? EditorSelection.cursor(position);
  let { from, to } = word;
  for (const marked of markedWordsAt(state, position)) {
    if (word.from <= marked.from && marked.wordsFrom <= position)
      from = Math.max(from, marked.wordsFrom);
    if (marked.to <= word.to && position <= marked.wordsTo) to = Math.min(to, marked.wordsTo);
  }
  return EditorSelection.range(from, to);
}

/**
 * What is typed over selected words stays where they were: a triple click selects those of a line without its
 * marker and its end, a double click one without its marks.
 */
function selectWords(view: EditorView, event: MouseEvent): MouseSelectionStyle | null {
  if (event.button !== 0 || event.detail < 2) return null;
  const positionOf = ({ clientX: x, clientY: y }: MouseEvent) => view.posAtCoords({ x, y }, false);
  let pressed = positionOf(event);
  const word = view.state.wordAt(pressed);
  const inner = wordWithoutMarks(view.state, pressed);
  // The editor knows better what was hit beside a word.
  const isMarkedWord = event.detail === 2 && word !== null && !inner.empty && !inner.eq(word);
  if (event.detail !== 3 && !isMarkedWord) return null;
  const wordsAt = isMarkedWord ? wordWithoutMarks : wordsOfLine;
  return {
    update({ changes }) {
      pressed = changes.mapPos(pressed);
    },
    get(current, isExtended) {
      const { state } = view;
      const anchor = isExtended ? state.selection.main.anchor : pressed;
      const [one, other] = [wordsAt(state, anchor), wordsAt(state, positionOf(current))];
      return EditorSelection.single(Math.min(one.from, other.from), Math.max(one.to, other.to));
    },
  };
}

const homeKeys = keysTo(homeOf, { side: 1, userEvent: 'select.home' });
const endKeys = keysTo(endOf, { side: -1, userEvent: 'select.end' });

/** Who comes to the end of a line stands before the blanks that publish its line break, which nobody sees. */
const linesEndWithWords = EditorState.transactionFilter.of((transaction) => {
  const { startState: state, selection, docChanged } = transaction;
  if (!selection || docChanged || !transaction.isUserEvent('select')) return transaction;
  const { head } = state.selection.main;
  const placeOf = (position: number) => {
    if (state.doc.lineAt(position).to !== position) return position;
    const end = wordsEndAt(state, position);
    // An arrow leads through them.
    return end <= head && head === position - 1 ? position : end;
  };
  const ranges = selection.ranges.map((range) => {
    const [newAnchor, newHead] = [placeOf(range.anchor), placeOf(range.head)];
    return newAnchor === range.anchor && newHead === range.head
      ? range
      : EditorSelection.range(newAnchor, newHead, range.goalColumn);
  });
  if (ranges.every((range, index) => range === selection.ranges[index])) return transaction;
  return [transaction, { selection: EditorSelection.create(ranges, selection.mainIndex) }];
});

/** Before the marks of a line only marks mean something: a letter there would make words of them. */
const lettersGoToWords = EditorView.domEventHandlers({
  keydown(event, view) {
    const { key, code } = event;
    const isLetter = /^\p{L}$/u.test(key) || (key === 'Process' && code.startsWith('Key'));
    if (!isLetter || !isWritingKey(event) || !areKeysForText(view.state)) return;
    const marked = markedPlace(view.state);
    if (!marked || view.state.selection.main.head > marked.marker.from) return;
    view.dispatch({ selection: { anchor: marked.wordsFrom } });
  },
});

/** What leads to the start or the end of a line leads to its words. */
export const linesAreWords: Extension = [
  isHomePressed,
  linesEndWithWords,
  Prec.high(
    keymap.of([
      { key: 'Home', ...homeKeys },
      { mac: 'Cmd-ArrowLeft', ...homeKeys },
      { key: 'End', ...endKeys },
      { mac: 'Cmd-ArrowRight', ...endKeys },
      { key: 'Mod-Home', run: goToFirstWord },
      { mac: 'Cmd-ArrowUp', run: goToFirstWord },
      { mac: 'Cmd-Backspace', run: deleteToWords },
    ]),
  ),
  EditorView.mouseSelectionStyle.of(selectWords),
  lettersGoToWords,
];
