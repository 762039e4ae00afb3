import { type EditorSelection, type Extension, StateEffect, StateField } from '@codemirror/state';
import { type EditorView, ViewPlugin } from '@codemirror/view';

const pressEndedEffect = StateEffect.define();

/** As long as a second press may still follow, to select a word. */
const DOUBLE_PRESS_MS = 250;

/**
 * The selection whose lines are shown as they are written. It follows the editor's own, but not while
 * the mouse is pressed: text that moved under the pointer would be selected.
 */
export const editedSelection = StateField.define<EditorSelection>({
  create: ({ selection }) => selection,
  update(edited, transaction) {
    const { docChanged, selection, newSelection, effects } = transaction;
    const isPress = transaction.isUserEvent('select.pointer');
    const isPressOver = effects.some((effect) => effect.is(pressEndedEffect));
    return docChanged || isPressOver || (selection && !isPress) ? newSelection : edited;
  },
});

const endOfPress = ViewPlugin.define((view: EditorView) => {
  const routing = new AbortController();
  const options = { capture: true, signal: routing.signal } as const;
  const { ownerDocument } = view.dom;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const endPress = () => {
    const { selection } = view.state;
    if (view.state.field(editedSelection, false)?.eq(selection) !== false) return;
    const before = view.coordsAtPos(selection.main.head);
    view.dispatch({ effects: pressEndedEffect.of(null) });
    const after = view.coordsAtPos(selection.main.head);
    // A block above that was edited until now shows its preview again, which may be higher.
    if (before && after) view.scrollDOM.scrollTop += after.top - before.top;
  };
  ownerDocument.addEventListener('mousedown', () => clearTimeout(timer), options);
  ownerDocument.addEventListener(
    'mouseup',
    () => {
      clearTimeout(timer);
      timer = setTimeout(endPress, DOUBLE_PRESS_MS);
    },
    options,
  );
  // A key goes into the text as it is written, which has to be there before the browser types.
  view.dom.addEventListener('keydown', endPress, options);
  return {
    destroy() {
      clearTimeout(timer);
      routing.abort();
    },
  };
});

export const editedLinesFollowPresses: Extension = [editedSelection, endOfPress];
