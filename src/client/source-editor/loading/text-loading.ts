import { type StateEffect, Transaction } from '@codemirror/state';
import { EditorView, type ViewUpdate } from '@codemirror/view';
import { withLineFeeds } from '../../../../public/document-changes.js';
import type { SourceEditor } from '../../../types/source-editor.js';
import { areKeysForText, placeBehindOwner } from '../key-owner.js';
import { documentLoadedEffect } from '../late-insertion.js';
import type { LiveTableInteraction } from '../live-context.js';
import { remoteMergeHighlightEffect } from '../page-marks/merge-light.js';
import { isCursorPut } from '../places.js';
import { minimalDocumentChange } from '../text-changes.js';
import { keepsPlaceIn, startNewHistory } from '../undo-history.js';
import { changesToNewerText } from './newer-text.js';
import { placeInNewerText, type WritersPlace } from './writers-place.js';

const HIGHLIGHT_MS = 2400;

/** With all space above it: a document begins at its top, not where the last one was left. */
const toFirstLine = EditorView.scrollIntoView(0, { y: 'start', yMargin: 100 });

interface TextLoadingOptions {
  readonly view: EditorView;
  readonly table: LiveTableInteraction;
  /** Tells whether a text belongs to the document before it. */
  readonly nameDocument: () => string;
  /** Lets Live mode look up pictures and links beside the document that is open now. */
  readonly lookBesideDocument: () => StateEffect<unknown>;
}

interface TextLoading extends Pick<SourceEditor, 'setValue' | 'keepDocument'> {
  readonly handleUpdate: (update: ViewUpdate) => void;
  /** Whether a change of the text is the page's own. */
  readonly isUnderWay: () => boolean;
  readonly stop: () => void;
}

/** Brings texts of the page into the editor: of another document, or newer ones of the same. */
export function loadTexts({
  view,
  table,
  nameDocument,
  lookBesideDocument,
}: TextLoadingOptions): TextLoading {
  let loadedDocument = nameDocument();
  let isUnderWay = false;
  let highlightTimer: ReturnType<typeof setTimeout> | undefined;
  /** By document, where its writer went elsewhere. */
  const leftPlaces = new Map<string, WritersPlace>();
  /** The file's text while others change it, and the place that its writer has not left since. */
  let newer: { readonly text: string; readonly place: WritersPlace } | null = null;

  function placeOfWriter(): WritersPlace | null {
    const { doc, selection } = view.state;
    const { empty, head: cursor } = selection.main;
    // Who only reads has no line of their own: the cursor stands where the text begins.
    const isWriting =
      view.state.field(isCursorPut) &&
      view.root.activeElement === view.contentDOM &&
      areKeysForText(view.state);
    return isWriting && empty && selection.ranges.length === 1
      ? (newer?.place ?? { text: doc.toString(), cursor })
      : null;
  }

  function replaceText(newText: string, isSameDocument: boolean, isHighlighted: boolean): void {
    const current = view.state.doc.toString();
    const place = isSameDocument ? placeOfWriter() : null;
    newer = place && { text: newText, place };
    const { text, cursor } = place
      ? placeInNewerText(place, newText)
      : { text: newText, cursor: null };
    const changes = view.state.changes(
      isSameDocument
        ? [...changesToNewerText(current, text)]
        : { from: 0, to: current.length, insert: text },
    );
    const isMoved = cursor !== null && cursor !== view.state.selection.map(changes).main.head;
    const { from, insert } = minimalDocumentChange(current, text);
    const highlight = isHighlighted ? { from, to: from + insert.length } : null;
    isUnderWay = true;
    try {
      // What the reader has before them stays there when lines come or go above it.
      if (isSameDocument) view.dispatch({ effects: view.scrollSnapshot() });
      view.dispatch({
        changes,
        ...(isMoved && { selection: { anchor: cursor } }),
        effects: [
          remoteMergeHighlightEffect.of(highlight),
          ...(text === newText ? [] : [keepsPlaceIn.of(newText)]),
          ...(isSameDocument
            ? []
            : [documentLoadedEffect.of(null), toFirstLine, lookBesideDocument()]),
        ],
        // Undo takes back what the user did, never what others wrote.
        annotations: Transaction.addToHistory.of(false),
      });
    } finally {
      isUnderWay = false;
    }

    clearTimeout(highlightTimer);
    if (!isHighlighted) return;
    highlightTimer = setTimeout(() => {
      view.dispatch({ effects: remoteMergeHighlightEffect.of(null) });
    }, HIGHLIGHT_MS);
  }

  function rememberPlace(): void {
    const { doc, selection } = view.state;
    const behindOwner = placeBehindOwner(view.state);
    if (behindOwner === null && !view.state.field(isCursorPut)) return;
    const cursor = behindOwner ?? selection.main.head;
    leftPlaces.set(loadedDocument, { text: doc.toString(), cursor });
  }

  /** Whoever comes back to a document goes on in their line, unless that has gone. */
  function returnToPlace(text: string): void {
    const left = leftPlaces.get(loadedDocument);
    if (!left) return;
    const place = left.text === text ? left : placeInNewerText(left, text);
    if (place.text === text) view.dispatch({ selection: { anchor: place.cursor } });
  }

  /** Whoever goes on has made the text theirs, and whoever leaves takes their empty line along. */
  function handleUpdate({ docChanged, selectionSet, startState, state }: ViewUpdate): void {
    if (isUnderWay || !newer || !(docChanged || selectionSet)) return;
    const [before, now] = [startState, state].map(
      ({ doc, selection }) => doc.lineAt(selection.main.head).number,
    );
    const { text } = newer;
    newer = null;
    if (docChanged || before === now) return;
    // Whoever moved the cursor may be about to write there.
    queueMicrotask(() => {
      const isUnchanged = view.state.doc === state.doc;
      if (isUnchanged && state.doc.toString() !== text) replaceText(text, true, false);
    });
  }

  return {
    handleUpdate,
    setValue(value, { preserveSelection = false, highlightChanges = false } = {}) {
      const text = withLineFeeds(value);
      const isNewText = text !== (newer?.text ?? view.state.doc.toString());
      const name = nameDocument();
      const isSameDocument = name === loadedDocument && (preserveSelection || !isNewText);
      if (!isSameDocument) rememberPlace();
      loadedDocument = name;
      if (isSameDocument && !isNewText) return;

      // In a newer text of the same document an open cell stays open: somebody is typing there.
      if (!isSameDocument) table.clearSelection({ commit: false });
      replaceText(text, isSameDocument, highlightChanges);
      if (isSameDocument) return;
      startNewHistory(view);
      returnToPlace(text);
    },
    keepDocument() {
      loadedDocument = nameDocument();
    },
    isUnderWay: () => isUnderWay,
    stop: () => clearTimeout(highlightTimer),
  };
}
