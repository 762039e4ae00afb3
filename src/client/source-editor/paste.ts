import type { Extension, Text } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import type { SourceEditorOptions } from '../../types/source-editor.js';
import type { TextRange } from '../../types/source-lines.js';
import { insertAnswer, type Insertion } from './late-insertion.js';
import { hasLiveSelection } from './live-selection.js';
import { isProse } from './prose.js';

const IMAGE_TYPE = /^image\//i;
const WEB_ADDRESS = /^https?:\/\/\S+$/i;
const DOCUMENT_PATH = /\.mdx?(?:[?#].*)?$/i;

export function clipboardImageFile(clipboard: DataTransfer | null): File | null {
  if (!clipboard) return null;
  const item = Array.from(clipboard.items).find(
    ({ kind, type }) => kind === 'file' && IMAGE_TYPE.test(type),
  );
  if (item) return item.getAsFile();
  return Array.from(clipboard.files).find(({ type }) => IMAGE_TYPE.test(type)) ?? null;
}

/** A pasted web address or document path, which the page makes a link of; empty for other texts. */
export function pastedTextLinkCandidate(value: string): string {
  const text = value.trim();
  if (/[\r\n]/.test(text)) return '';
  return WEB_ADDRESS.test(text) || DOCUMENT_PATH.test(text) ? text : '';
}

/** An image tag with the line breaks that give it a paragraph of its own at a place. */
export function pastedImageInsertionText(doc: Text, { from, to }: TextRange, tag: string): string {
  const line = doc.lineAt(from);
  const before = doc.sliceString(line.from, from).trim() === '' ? '' : '\n\n';
  const after = doc.sliceString(to, doc.lineAt(to).to).trim() === '' ? '\n' : '\n\n';
  return before + tag + after;
}

const withCursorBehind = (text: string): Insertion => ({ text, cursorOffset: text.length });

/** Has the page store pasted images, and make links of pasted addresses. */
export function pasteThroughPage({
  onPasteImage,
  onPasteText,
}: Pick<SourceEditorOptions, 'onPasteImage' | 'onPasteText'>): Extension {
  return EditorView.domEventHandlers({
    paste({ clipboardData }, view) {
      const { state } = view;
      if (state.readOnly || hasLiveSelection(state)) return false;
      const image = clipboardImageFile(clipboardData);
      if (image && onPasteImage) {
        void insertAnswer(
          view,
          state.selection,
          () => onPasteImage(image),
          (tag, { main }) => withCursorBehind(pastedImageInsertionText(view.state.doc, main, tag)),
        );
        return true;
      }
      const { main } = state.selection;
      const text = pastedTextLinkCandidate(clipboardData?.getData('text/plain') ?? '');
      if (!text || !onPasteText || !isProse(state, main.from)) return false;
      const selectedText = state.sliceDoc(main.from, main.to);
      void insertAnswer(
        view,
        state.selection,
        () => onPasteText(text, { selectedText }),
        withCursorBehind,
      );
      return true;
    },
  });
}
