import type { EditorState, Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { isMarkdownPath } from '../../../../public/file-address.js';
import { documentFromAddress, isWebAddress } from '../../../../public/markdown-link.js';
import { splitDestinationSuffix } from '../../../content/link-path.js';
import type { SourceEditorOptions } from '../../../types/source-editor.js';
import type { TextRange } from '../../../types/source-lines.js';
import { blockInsertion } from '../blocks/block-insertion.js';
import { areKeysForText } from '../key-owner.js';
import { insertAnswer, type Insertion } from '../late-insertion.js';
import { marginAt } from '../margins.js';
import { pictureIn } from '../pasted-picture.js';
import { isProse } from '../text-structure.js';
import { broughtBack } from './taken-text.js';

/** A pasted web address or document path, which the page makes a link of; empty for other texts. */
export function pastedTextLinkCandidate(value: string): string {
  const text = value.trim();
  if (/[\r\n]/.test(text)) return '';
  const [path] = splitDestinationSuffix(text);
  return [text, path].some(isMarkdownPath) || isWebAddress(text) ? text : '';
}

/** Behind these an address is one already: of a link, an image, a reference or an attribute. */
const ADDRESS_START = /(?:\]\(|^\s*\[[^\]]+\]:|<)\s*[^\s<>()]*$|<\w[^<>]*=["']?[^"'<>]*$/;

const CODE = /(?<!`)(`+)(?!`).*?(?<!`)\1(?!`)/g;

/** Whether a pasted address may become a link where it is put. */
function mayBeLink(state: EditorState, position: number): boolean {
  const before = state.sliceDoc(state.doc.lineAt(position).from, position);
  // Code is no code yet while its end is still to be typed.
  const isInOpenCode = before.replace(CODE, '').includes('`');
  return isProse(state, position) && !ADDRESS_START.test(before) && !isInOpenCode;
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

const hasFiles = (data: DataTransfer | null): boolean => data?.types.includes('Files') ?? false;

/** Has the page store pasted and dropped images, and make links of pasted addresses. */
export function pasteThroughPage({
  onPasteImage,
  onPasteText,
}: Pick<SourceEditorOptions, 'onPasteImage' | 'onPasteText'>): Extension {
  /** In place of what is selected. */
  const insertPicture = (view: EditorView, data: DataTransfer | null): boolean => {
    const picture = pictureIn(data);
    if (!picture || !onPasteImage) return false;
    void insertAnswer(
      view,
      view.state.selection,
      () => onPasteImage(picture),
      (tag, place) => insertedImage(view.state, place.main, tag),
    );
    return true;
  };

  /** Has the page make a link of an address, with what is selected as its words. */
  const insertLink = (view: EditorView, insert: string): boolean => {
    const { state } = view;
    const { from, to } = state.selection.main;
    const text = pastedTextLinkCandidate(insert);
    if (!text || !onPasteText || !mayBeLink(state, from)) return false;
    const selectedText = state.sliceDoc(from, to);
    // What comes back is what it was.
    if (selectedText === insert || broughtBack(state, { from, to, insert })) return false;
    void insertAnswer(
      view,
      state.selection,
      () => onPasteText(text, { selectedText }),
      withCursorBehind,
    );
    return true;
  };

  return EditorView.domEventHandlers({
    // Else browsers take no picture, or open it.
    dragover: ({ dataTransfer }, view) => hasFiles(dataTransfer) && !view.state.readOnly,
    drop({ dataTransfer, clientX, clientY }, view) {
      const picture = pictureIn(dataTransfer);
      const link = dataTransfer?.getData('text/uri-list') ?? '';
      // Any other address is a link by itself.
      const isDocument = documentFromAddress(link, window.location.origin) !== null;
      if (view.state.readOnly || !(picture || isDocument)) return false;
      const place = view.posAtCoords({ x: clientX, y: clientY }, false);
      // Below that line: who drops a picture tears no sentence by it.
      const anchor = picture ? view.state.doc.lineAt(place).to : place;
      view.dispatch({ selection: { anchor }, userEvent: 'select.pointer' });
      return picture ? insertPicture(view, dataTransfer) : insertLink(view, link);
    },
    paste({ clipboardData }, view) {
      if (view.state.readOnly || !areKeysForText(view.state)) return false;
      return (
        insertPicture(view, clipboardData) ||
        insertLink(view, clipboardData?.getData('text/plain') ?? '')
      );
    },
  });
}
