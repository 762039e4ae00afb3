import { closeBrackets, closeBracketsKeymap, insertBracket } from '@codemirror/autocomplete';
import { defaultKeymap, toggleBlockComment, toggleComment } from '@codemirror/commands';
import { bracketMatching, indentOnInput } from '@codemirror/language';
import { highlightSelectionMatches } from '@codemirror/search';
import { EditorState, type Extension, Prec, type StateCommand } from '@codemirror/state';
import {
  type Command,
  crosshairCursor,
  drawSelection,
  dropCursor,
  EditorView,
  highlightActiveLine,
  highlightActiveLineGutter,
  highlightSpecialChars,
  type KeyBinding,
  keymap,
  lineNumbers,
  rectangularSelection,
} from '@codemirror/view';
import { markdownSyntax } from './markdown-syntax.js';
import { isProse } from './text-structure.js';
import { historyKeys, undoHistory } from './undo-history.js';

/** Whoever writes elsewhere too takes Mod-i for italic, and would lose text to it. */
const usualKeys = [...defaultKeymap, ...historyKeys].filter(({ key }) => key !== 'Mod-i');

/** The usual commands for comments do not say that they write. */
function asInput(command: StateCommand): Command {
  return (view) =>
    command({
      state: view.state,
      dispatch: ({ changes, selection }) =>
        view.dispatch({
          changes,
          ...(selection && { selection }),
          scrollIntoView: true,
          userEvent: 'input',
        }),
    });
}

const commentKeys: readonly KeyBinding[] = [
  { key: 'Mod-/', run: asInput(toggleComment) },
  { key: 'Alt-A', run: asInput(toggleBlockComment) },
];

const BRACKETS = ['(', '[', '{'];

/** Quotes go around selected words, and are else left as they are typed: most are apostrophes. */
const closingBrackets = EditorState.languageData.of(({ selection }) => [
  { closeBrackets: { brackets: selection.main.empty ? BRACKETS : [...BRACKETS, "'", '"'] } },
]);

/** Selects the other half of a bracket that has just closed by itself, so that Enter takes its place. */
const selectClosedHalf: Command = (view) => {
  const { state } = view;
  const { empty, head } = state.selection.main;
  const pair = state.sliceDoc(head - 1, head + 1);
  if (!empty || !/^(?:\(\)|\[\]|\{\})$/.test(pair) || !isProse(state, head)) return false;
  // Typed now, it would only be passed by.
  const passing = insertBracket(state, pair.slice(1));
  if (passing) view.dispatch({ selection: { anchor: head, head: head + 1 } });
  return false;
};

/**
 * What an input method writes over goes first, as it does for a letter: across marks that would come twice.
 * It writes in one place only, so what else is selected stays.
 */
const composedOverNothing = EditorView.domEventObservers({
  compositionstart(_event, view) {
    const { state } = view;
    const { from, to, empty } = state.selection.main;
    if (empty) return;
    const typed = state.update({
      changes: { from, to, insert: 'a' },
      selection: { anchor: from + 1 },
      userEvent: 'input.type',
    });
    if (!typed.docChanged) return;
    const { head } = typed.newSelection.main;
    const letter = { from: head - 1, to: head };
    view.dispatch([
      typed,
      typed.state.update({ changes: letter, userEvent: 'input.type', filter: false }),
    ]);
  },
});

/**
 * Control characters, and those that turn words around. The editor would also mark each soft hyphen and
 * mark of direction, of which documents of word processors are full.
 */
const UNSEEN = /(?!\t)\p{Cc}|[\u2028\u2029\u202D\u202E\u2066\u2067\uFFF9-\uFFFC]/gu;

/** A plain text editor for Markdown. */
export const baseSetup: Extension = [
  highlightSpecialChars({ specialChars: UNSEEN }),
  undoHistory,
  drawSelection(),
  lineNumbers(),
  highlightActiveLineGutter(),
  dropCursor(),
  EditorState.allowMultipleSelections.of(true),
  indentOnInput(),
  bracketMatching(),
  closeBrackets(),
  closingBrackets,
  rectangularSelection(),
  crosshairCursor(),
  highlightActiveLine(),
  highlightSelectionMatches(),
  composedOverNothing,
  Prec.highest(keymap.of([{ key: 'Enter', run: selectClosedHalf }])),
  keymap.of([...closeBracketsKeymap, ...commentKeys, ...usualKeys]),
  markdownSyntax,
  EditorView.lineWrapping,
];
