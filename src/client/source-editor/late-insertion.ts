import { Annotation, EditorSelection, Facet, StateEffect } from '@codemirror/state';
import { type EditorView, ViewPlugin, type ViewUpdate } from '@codemirror/view';
import type { TextRange } from '../../types/source-lines.js';

/** Whether a document is being edited. */
export const isDocumentEdited = Facet.define<() => boolean, () => boolean>({
  combine: ([isEdited = () => true]) => isEdited,
});

/** Text that the user asked for, unlike keys that are typed while something else is selected. */
export const isAnswer = Annotation.define<true>();

/** Another document's text takes the place of the one before. */
export const documentLoadedEffect = StateEffect.define();

interface WaitingPlace {
  /** Null once the text around it is gone. */
  selection: EditorSelection | null;
}

export const waitingPlaces = ViewPlugin.define(() => {
  const places = new Set<WaitingPlace>();
  return {
    places,
    update({ changes, transactions }: ViewUpdate) {
      const isOtherDocument = transactions.some(({ effects }) =>
        effects.some((effect) => effect.is(documentLoadedEffect)),
      );
      for (const place of places) {
        place.selection = isOtherDocument ? null : (place.selection?.map(changes) ?? null);
      }
    },
    destroy() {
      for (const place of places) place.selection = null;
    },
  };
});

/** How often to look whether a locked text may be changed again. */
const LOCK_CHECK_MS = 100;

/**
 * Keeps a place in the text for an answer that takes its time. The function that comes back gives the
 * place as it is by then, or null when its document is no longer edited; text that was changed
 * meanwhile is not part of it any more.
 */
function keepPlace(
  view: EditorView,
  selection: EditorSelection,
): () => Promise<EditorSelection | null> {
  const textOf = ({ from, to }: TextRange) => view.state.sliceDoc(from, to);
  const texts = selection.ranges.map(textOf);
  const place: WaitingPlace = { selection };
  const places = view.plugin(waitingPlaces)?.places;
  places?.add(place);

  return async () => {
    // While others write, their text would take the place of the answer.
    while (place.selection && (view.state.readOnly || view.dom.closest('[inert]'))) {
      await new Promise((resolve) => setTimeout(resolve, LOCK_CHECK_MS));
    }
    places?.delete(place);
    if (!place.selection || !view.state.facet(isDocumentEdited)()) return null;
    const { ranges, mainIndex } = place.selection;
    return EditorSelection.create(
      ranges.map((range, index) =>
        textOf(range) === texts[index] ? range : EditorSelection.cursor(range.to),
      ),
      mainIndex,
    );
  };
}

export interface Insertion {
  readonly text: string;
  /** From the start of the text. */
  readonly cursorOffset: number;
}

/** Replaces each range of a place. The cursor follows if it is still there. */
function insertAt(
  view: EditorView,
  place: EditorSelection,
  { text, cursorOffset }: Insertion,
): void {
  const { state } = view;
  const changes = state.changes(place.ranges.map(({ from, to }) => ({ from, to, insert: text })));
  const isCursorThere = state.selection.ranges.every(({ from, to }) =>
    place.ranges.some((range) => range.from <= from && to <= range.to),
  );
  const cursors = place.ranges.map(({ from }) =>
    EditorSelection.cursor(changes.mapPos(from, -1) + cursorOffset),
  );
  view.dispatch({
    changes,
    ...(isCursorThere && { selection: EditorSelection.create(cursors, place.mainIndex) }),
    scrollIntoView: isCursorThere,
    userEvent: 'input.paste',
    annotations: isAnswer.of(true),
  });
}

type Question<Answer> = () => Promise<Answer | null> | Answer | null;

/** What the page answers, with the place that waited for it; null once nothing can be inserted there. */
export async function askForPlace<Answer>(
  view: EditorView,
  selection: EditorSelection,
  ask: Question<Answer>,
): Promise<{ readonly answer: Answer | null; readonly place: EditorSelection } | null> {
  const takePlace = keepPlace(view, selection);
  let answer: Answer | null = null;
  try {
    answer = await ask();
  } catch {
    // The page reports its own failures.
  }
  const place = await takePlace();
  return place && { answer, place };
}

/**
 * Inserts in place of a selection what the page answers, as soon as it does. A page that answers
 * nothing has told the user why.
 */
export async function insertAnswer<Answer>(
  view: EditorView,
  selection: EditorSelection,
  ask: Question<Answer>,
  insertionOf: (answer: Answer, place: EditorSelection) => Insertion | null,
): Promise<void> {
  const answered = await askForPlace(view, selection, ask);
  if (!answered) return;
  const { answer, place } = answered;
  const insertion = answer ? insertionOf(answer, place) : null;
  if (insertion) insertAt(view, place, insertion);
  // A field inside the editor may have the focus by now.
  if (!view.dom.contains(view.root.activeElement)) view.focus();
}
