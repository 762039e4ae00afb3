import { type EditorState, type Extension, Prec, type StateCommand } from '@codemirror/state';
import { type Command, keymap } from '@codemirror/view';
import { moveItem } from '../items/move-item.js';
import { areKeysForText } from '../key-owner.js';
import { marginAt } from '../margins.js';
import { afterParsing } from '../markdown-syntax.js';
import { isHeading, whatStandsAt, withBlanks } from '../text-structure.js';
import { codeBefore, codeBelow } from './code-lines.js';
import { joinedAbove, joinedLines } from './joined-lines.js';
import { goOnBackward, lastSteps, takesMarker } from './last-steps.js';
import { itemBelow, lineAbove, lineBelow, markedPlace, withoutMarker } from './marker-changes.js';

const moveOut = moveItem('outdent');

/** Whether a key may change the text at the one place where the cursor or a selection is. */
const isAtOnePlace = ({ readOnly, selection }: EditorState): boolean =>
  !readOnly && selection.ranges.length === 1;

/** Lets a command write in the place of what is selected, as one change. */
function overSelection(command: StateCommand): StateCommand {
  return ({ state, dispatch }) => {
    if (!isAtOnePlace(state)) return false;
    if (state.selection.main.empty) return command({ state, dispatch });
    const emptied = state.update(state.replaceSelection(''), { userEvent: 'input' });
    if (!emptied.docChanged) return false;
    return command({
      state: emptied.state,
      dispatch: ({ changes, newSelection: selection }) =>
        dispatch(
          state.update({
            changes: emptied.changes.compose(changes),
            selection,
            scrollIntoView: true,
            userEvent: 'input',
            filter: false,
          }),
        ),
    });
  };
}

/**
 * Enter goes on with the next item, ends a list or a quote on its empty line, and before the words of a
 * line makes room above.
 */
export const enterAtMarker: StateCommand = overSelection((target) => {
  const { state, dispatch } = target;
  const { head } = state.selection.main;
  const marked = markedPlace(state);
  // Only at its start a line moves down as it is.
  if (marked && head === marked.line.from) return false;
  if (marked?.isEmpty && marked.isNested) return moveOut(target);
  if (marked?.isEmpty && isHeading(marked.marker.block)) return false;
  const atWords = marked?.isEmpty ? withoutMarker : lineAbove;
  const change =
    marked && head <= marked.wordsFrom
      ? atWords(state, marked)
      : (codeBelow(state, head) ?? itemBelow(state, head) ?? lineBelow(state, head));
  if (change) dispatch(state.update(change, { userEvent: 'input' }));
  return change !== null;
});

/** Shift+Enter goes on in the same block, and is published as a line break. */
export const lineWithin: StateCommand = (target) => {
  const { state, dispatch } = target;
  if (!isAtOnePlace(state)) return false;
  const { main } = state.selection;
  const { line, markers, wordsFrom, isLiteral } = whatStandsAt(state, main.from);
  const isInHeading = markers.some(({ block }) => isHeading(block));
  if (isLiteral || isInHeading || main.from < wordsFrom) return enterAtMarker(target);
  const { from, to } = withBlanks(state, main);
  const isBehindWords = from > wordsFrom;
  // An empty line within an item says itself how far in it stands.
  const margin = line.text.trim() === '' ? line.text : marginAt(state, main.from);
  const insert = `${isBehindWords ? '  ' : ''}\n${margin}`;
  const start = isBehindWords ? from : main.from;
  const change = {
    changes: { from: start, to, insert },
    selection: { anchor: start + insert.length },
    scrollIntoView: true,
  };
  dispatch(state.update(change, { userEvent: 'input' }));
  return true;
};

/** Backspace before the words of a line takes its marker away, or joins them to those above. */
export const backspaceAtMarker: StateCommand = (target) => {
  const { state, dispatch } = target;
  const { main } = state.selection;
  if (!isAtOnePlace(state) || !main.empty) return false;
  const inCode = codeBefore(state, main.head);
  if (inCode) {
    dispatch(state.update(inCode, { userEvent: 'delete.backward' }));
    return true;
  }
  const place = whatStandsAt(state, main.head);
  if (main.head !== place.wordsFrom) return false;
  const marked = markedPlace(state);
  if (marked?.isEmpty && marked.isNested) return moveOut(target);
  const joined = joinedAbove(state, place);
  const change = joined ?? (marked && withoutMarker(state, marked));
  if (!change) return false;
  const annotations = joined ? [] : takesMarker.of(true);
  dispatch(state.update(change, { userEvent: 'delete.backward', annotations }));
  return true;
};

/** Delete at the end of a line brings up the words of the next one, and not its marker. */
export const deleteBeforeMarker: StateCommand = ({ state, dispatch }) => {
  const { main } = state.selection;
  const line = state.doc.lineAt(main.head);
  const isBehindWords = /^(?: {2,})?$/.test(state.sliceDoc(main.head, line.to));
  if (!isAtOnePlace(state) || !main.empty || !isBehindWords) return false;
  const change = joinedLines(state, line);
  if (change) dispatch(state.update(change, { userEvent: 'delete.forward' }));
  return change !== null;
};

const enter = afterParsing(enterAtMarker);
const backspace = afterParsing(backspaceAtMarker);
const deletion = afterParsing(deleteBeforeMarker);

/** Goes on below the line, wherever in it the cursor is. */
const enterBelow: Command = (view) => {
  if (!areKeysForText(view.state)) return true;
  const { doc, selection } = view.state;
  view.dispatch({ selection: { anchor: doc.lineAt(selection.main.head).to } });
  return enter(view);
};

/** Stands before the keys of the Markdown language, which know nothing of what is published. */
export const markersAreKept: Extension = [
  lastSteps,
  Prec.highest(
    keymap.of([
      { key: 'Backspace', run: goOnBackward, shift: goOnBackward },
      { key: 'Enter', run: enter, shift: afterParsing(lineWithin) },
      { key: 'Mod-Enter', run: enterBelow },
      { key: 'Backspace', run: backspace, shift: backspace },
      { key: 'Mod-Backspace', run: backspace },
      { mac: 'Alt-Backspace', run: backspace },
      { mac: 'Ctrl-h', run: backspace },
      { key: 'Delete', run: deletion },
      { key: 'Mod-Delete', run: deletion },
      { mac: 'Alt-Delete', run: deletion },
      { mac: 'Ctrl-d', run: deletion },
    ]),
  ),
];
