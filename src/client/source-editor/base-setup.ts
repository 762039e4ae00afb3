import { closeBrackets, closeBracketsKeymap } from '@codemirror/autocomplete';
import { defaultKeymap, historyKeymap } from '@codemirror/commands';
import { insertNewlineContinueMarkupCommand, markdown } from '@codemirror/lang-markdown';
import { bracketMatching, indentOnInput } from '@codemirror/language';
import { highlightSelectionMatches } from '@codemirror/search';
import { EditorState, type Extension, Prec } from '@codemirror/state';
import {
  crosshairCursor,
  drawSelection,
  dropCursor,
  EditorView,
  highlightActiveLine,
  highlightActiveLineGutter,
  highlightSpecialChars,
  keymap,
  lineNumbers,
  rectangularSelection,
} from '@codemirror/view';
import { Strikethrough } from '@lezer/markdown';
import { frontmatterSyntax } from './frontmatter-syntax.js';
import { undoHistory } from './undo-history.js';

/** A plain text editor for Markdown. */
export const baseSetup: Extension = [
  highlightSpecialChars(),
  undoHistory,
  drawSelection(),
  lineNumbers(),
  highlightActiveLineGutter(),
  dropCursor(),
  EditorState.allowMultipleSelections.of(true),
  indentOnInput(),
  bracketMatching(),
  closeBrackets(),
  rectangularSelection(),
  crosshairCursor(),
  highlightActiveLine(),
  highlightSelectionMatches(),
  keymap.of([...closeBracketsKeymap, ...defaultKeymap, ...historyKeymap]),
  // Enter on an empty item ends the list, also on the second one.
  Prec.high(
    keymap.of([
      { key: 'Enter', run: insertNewlineContinueMarkupCommand({ nonTightLists: false }) },
    ]),
  ),
  // The page makes the links of pasted addresses.
  markdown({ pasteURLAsLink: false, extensions: [frontmatterSyntax, Strikethrough] }),
  EditorView.lineWrapping,
];
