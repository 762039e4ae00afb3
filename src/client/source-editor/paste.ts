import type { EditorSelection, Extension, Text } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import type { SourceEditorOptions } from '../../types/source-editor.js';
import type { TextRange } from '../../types/source-lines.js';
import { insertAnswer, keepPlace, returnFocus } from './late-insertion.js';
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

/** Inserts what the page answers; when it answers nothing it has told the user why. */
async function pasteAnswer(
  view: EditorView,
  ask: () => Promise<string> | string,
  textAt: (answer: string, place: EditorSelection) => string,
): Promise<void> {
  const takePlace = keepPlace(view, view.state.selection);
  let answer = '';
  try {
    answer = await ask();
  } catch {
    // The page reports its own failures.
  }
  const place = await takePlace();
  if (!place) return;
  if (answer) insertAnswer(view, place, textAt(answer, place));
  returnFocus(view);
}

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
        void pasteAnswer(
          view,
          () => onPasteImage(image),
          (tag, { main }) => pastedImageInsertionText(view.state.doc, main, tag),
        );
        return true;
      }
      const { main } = state.selection;
      const text = pastedTextLinkCandidate(clipboardData?.getData('text/plain') ?? '');
      if (!text || !onPasteText || !isProse(state, main.from)) return false;
      const selectedText = state.sliceDoc(main.from, main.to);
      void pasteAnswer(
        view,
        () => onPasteText(text, { selectedText }),
        (link) => link,
      );
      return true;
    },
  });
}
