import { EditorView } from '@codemirror/view';
import { userEvent } from 'vitest/browser';
import type { SourceEditor, SourceEditorOptions } from '../../../types/source-editor.js';
import { createSourceEditor } from '../index.js';

/** An editor in a page of its own, with the look that it has in the workbench. */
export interface EditorPage {
  readonly editor: SourceEditor;
  readonly view: EditorView;
  /** What `onChange` was told, in order. */
  readonly changes: readonly string[];
  readonly setMode: (mode: string) => void;
}

let opened: SourceEditor | undefined;

function styleSheet(): Promise<unknown> {
  const loaded = document.querySelector('link[data-editor-style]');
  if (loaded) return Promise.resolve();
  const link = document.createElement('link');
  link.rel = 'stylesheet';
  link.dataset['editorStyle'] = 'true';
  link.href = new URL('../../../../public/styles/index.css', import.meta.url).href;
  document.head.append(link);
  return new Promise((resolve, reject) => {
    link.addEventListener('load', resolve);
    link.addEventListener('error', reject);
  });
}

/** Opens an editor in Live mode, in place of the one before. */
export async function openEditor(
  doc: string,
  { mode = 'live', ...options }: SourceEditorOptions & { readonly mode?: string } = {},
): Promise<EditorPage> {
  await styleSheet();
  opened?.destroy();
  document.body.innerHTML = `
    <div class="document-pane" style="height: 600px; width: 900px">
      <div class="source-editor"></div>
    </div>`;
  const pane = document.body.firstElementChild;
  const parent = document.querySelector<HTMLElement>('.source-editor');
  if (!pane || !parent) throw new Error('The page has no place for the editor.');

  const changes: string[] = [];
  const editor = createSourceEditor({
    parent,
    doc,
    locale: 'en',
    ...options,
    onChange(text) {
      changes.push(text);
      options.onChange?.(text);
    },
  });
  opened = editor;
  const view = EditorView.findFromDOM(parent);
  if (!view) throw new Error('The editor was not placed.');

  const setMode = (next: string) => {
    pane.classList.toggle('is-live-mode', next === 'live');
    pane.classList.toggle('is-source-mode', next === 'source');
    editor.setMode(next);
  };
  setMode(mode);
  return { editor, view, changes, setMode };
}

/** Shows a text in which "^" is the cursor, or both ends of what is selected. */
export function showText({ editor, view }: EditorPage, text: string): void {
  const ends = [...text.matchAll(/\^/g)].map(({ index }, before) => index - before);
  editor.setValue('');
  editor.setValue(text.replaceAll('^', ''));
  view.dispatch({ selection: { anchor: ends[0] ?? 0, head: ends.at(-1) ?? 0 } });
  editor.focus();
}

/** What keys make of a text, both with the cursor as in `showText`. */
export async function pressKeys(page: EditorPage, text: string, keys: string): Promise<string> {
  const { editor, view } = page;
  showText(page, text);
  await userEvent.keyboard(keys);

  const { from, to, empty } = view.state.selection.main;
  const after = editor.getValue();
  const selected = empty ? '^' : `^${after.slice(from, to)}^`;
  return after.slice(0, from) + selected + after.slice(to);
}

/** Pastes as the browser does from its menu. */
export function paste({ view }: EditorPage, text: string, file?: File, html = ''): void {
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', text);
  clipboardData.setData('text/html', html);
  if (file) clipboardData.items.add(file);
  const focused = view.dom.querySelector(':focus') ?? view.contentDOM;
  focused.dispatchEvent(
    new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
  );
}

/** Drops a text or a file on a place of the text; false where the editor took it. */
export function dropAt({ view }: EditorPage, place: number, dropped: string | URL | File): boolean {
  const dataTransfer = new DataTransfer();
  if (dropped instanceof File) dataTransfer.items.add(dropped);
  else dataTransfer.setData('text/plain', String(dropped));
  // Browsers say so of a link.
  if (dropped instanceof URL) dataTransfer.setData('text/uri-list', dropped.href);
  const { left = 0, bottom = 0 } = view.coordsAtPos(place) ?? {};
  const at = { clientX: left, clientY: bottom - 2, bubbles: true, cancelable: true };
  return view.contentDOM.dispatchEvent(new DragEvent('drop', { dataTransfer, ...at }));
}
