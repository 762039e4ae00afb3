import { defaultKeymap, history, historyKeymap } from '@codemirror/commands';
import { markdown } from '@codemirror/lang-markdown';
import { defaultHighlightStyle, syntaxHighlighting } from '@codemirror/language';
import { drawSelection, EditorView, keymap, lineNumbers } from '@codemirror/view';

/** The editor's component without anything of ours, for comparison. */
export function createBareEditor(parent: HTMLElement, doc: string): EditorView {
  return new EditorView({
    parent,
    doc,
    extensions: [
      history(),
      drawSelection(),
      syntaxHighlighting(defaultHighlightStyle),
      lineNumbers(),
      markdown(),
      EditorView.lineWrapping,
      keymap.of([...defaultKeymap, ...historyKeymap]),
    ],
  });
}

window.bareEditor = createBareEditor;
