import type { EditorState, Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { isMarkdownPath } from '../../../../public/file-address.js';
import { isWebAddress } from '../../../../public/markdown-link.js';
import { splitDestinationSuffix } from '../../../content/link-path.js';
import type { SourceEditorOptions } from '../../../types/source-editor.js';
import type { TextRange } from '../../../types/source-lines.js';
import { insertAnswer, type Insertion } from './late-insertion.js';
import { blockInsertion, marginAt } from '../blocks/block-insertion.js';
import { areKeysForText } from '../key-owner.js';
import { isProse } from '../text-structure.js';

const IMAGE_TYPE = /^image\//i;

export function clipboardImageFile(clipboard: DataTransfer | null): File | null {
  if (!clipboard) return null;
  const item = Array.from(clipboard.items).find(
    ({ kind, type }) => kind === 'file' && IMAGE_TYPE.test(type),
  );
  if (item) return item.getAsFile();
  return Array.from(clipboard.files).find(({ type }) => IMAGE_TYPE.test(type)) ?? null;
}

/** Whether a text beside a picture says no more than where that came from. */
function isNameOf(picture: File, text: string, html: string): boolean {
  const name = text.trim();
  if (name === '' || name === picture.name || name.endsWith(`/${encodeURI(picture.name)}`))
    return true;
  const copied = new DOMParser().parseFromString(html, 'text/html');
  return copied.querySelector('img')?.getAttribute('src') === name;
}

/** A pasted web address or document path, which the page makes a link of; empty for other texts. */
export function pastedTextLinkCandidate(value: string): string {
  const text = value.trim();
  if (/[\r\n]/.test(text)) return '';
  const [path] = splitDestinationSuffix(text);
  return [text, path].some(isMarkdownPath) || isWebAddress(text) ? text : '';
}

/** Behind these an address is one already: of a link, an image, a reference or an attribute. */
const ADDRESS_START = /(?:\]\(|^\s*\[[^\]]+\]:|<)\s*[^\s<>()]*$|<\w[^<>]*=["']?[^"'<>]*$/;

/** Whether a pasted address may become a link where it is put. */
function mayBeLink(state: EditorState, position: number): boolean {
  const { from } = state.doc.lineAt(position);
  return isProse(state, position) && !ADDRESS_START.test(state.sliceDoc(from, position));
}

const withCursorBehind = (text: string): Insertion => ({ text, cursorOffset: text.length });

/** An image is a paragraph of its own, with a line below to write on. */
function insertedImage(state: EditorState, place: TextRange, tag: string): Insertion {
  const { text } = blockInsertion(state, place, withCursorBehind(tag));
  const end = text.indexOf(tag) + tag.length;
  const isTextBehind = text.includes('\n', end + 1);
  return withCursorBehind(
    isTextBehind ? text : `${text.slice(0, end)}\n${marginAt(state, place.from)}`,
  );
}

/** Has the page store pasted images, and make links of pasted addresses. */
export function pasteThroughPage({
  onPasteImage,
  onPasteText,
}: Pick<SourceEditorOptions, 'onPasteImage' | 'onPasteText'>): Extension {
  return EditorView.domEventHandlers({
    paste({ clipboardData }, view) {
      const { state } = view;
      if (state.readOnly || !areKeysForText(state)) return false;
      const { main } = state.selection;
      const [plainText = '', html = ''] = ['text/plain', 'text/html'].map((type) =>
        clipboardData?.getData(type),
      );
      const image = clipboardImageFile(clipboardData);
      // Programs for tables and texts put a picture of what was copied beside it.
      if (image && onPasteImage && isNameOf(image, plainText, html)) {
        void insertAnswer(
          view,
          state.selection,
          () => onPasteImage(image),
          (tag, place) => insertedImage(view.state, place.main, tag),
        );
        return true;
      }
      const text = pastedTextLinkCandidate(plainText);
      if (!text || !onPasteText || !mayBeLink(state, main.from)) return false;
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
