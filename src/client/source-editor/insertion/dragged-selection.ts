import { EditorView } from '@codemirror/view';

function isOnSelection({ dom, state }: EditorView, { clientX, clientY }: MouseEvent): boolean {
  const selection = dom.ownerDocument.getSelection();
  if (state.selection.main.empty || !selection?.rangeCount) return false;
  return [...selection.getRangeAt(0).getClientRects()].some(
    ({ left, right, top, bottom }) =>
      left <= clientX && clientX <= right && top <= clientY && clientY <= bottom,
  );
}

/**
 * A quick hand is far from its press before the browser begins to drag. The editor would select anew on
 * the way, and a part of the words would be dragged.
 */
export const selectionStaysUntilDragged = EditorView.domEventHandlers({
  mousedown(event, view) {
    if (event.button !== 0 || event.detail !== 1 || !isOnSelection(view, event)) return;
    const page = view.dom.ownerDocument;
    const pressing = new AbortController();
    const before = { capture: true, signal: pressing.signal } as const;
    page.addEventListener('mousemove', (move) => move.stopPropagation(), before);
    for (const type of ['dragstart', 'mouseup']) {
      page.addEventListener(type, () => pressing.abort(), before);
    }
  },
});
