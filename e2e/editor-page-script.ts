// Runs in the page of the editor's own tests: what they reach through the window.
import { EditorView } from '@codemirror/view';
import { createSourceEditor } from '../src/client/source-editor/index.js';
import { pressedSource } from '../src/client/source-editor/key-owner.js';
import { redo, undo } from '../src/client/source-editor/undo-history.js';
import type { SourceEditor } from '../src/types/source-editor.js';

declare global {
  interface Window {
    editor: SourceEditor;
    view: EditorView;
    undo: typeof undo;
    redo: typeof redo;
    pressedSource: typeof pressedSource;
  }
}

const parent = document.querySelector<HTMLElement>('.source-editor') ?? document.body;
const editor = createSourceEditor({ parent, locale: 'en' });
const view = EditorView.findFromDOM(parent);
if (!view) throw new Error('The editor was not placed.');
Object.assign(window, { editor, view, undo, redo, pressedSource });
