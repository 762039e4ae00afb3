// The column of the outline. In a narrow window it takes room from the text, which would jump aside
// under the hands of whoever writes: there it comes and goes when they have left the editor.
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';

const { documentBody, documentOutline, sourceEditorPane } = elements;

export function showOutlinePane(isShown: boolean): void {
  const { documentOutlineResizer, documentOutlineToggle } = elements;
  for (const element of [documentOutline, documentOutlineResizer, documentOutlineToggle]) {
    element.hidden = !isShown;
  }
  documentOutlineResizer.tabIndex = isShown && !state.documentOutlineCollapsed ? 0 : -1;
  documentBody.classList.toggle('has-outline', isShown);
}

const widthOfText = () => sourceEditorPane.querySelector('.cm-line')?.getBoundingClientRect().width;

/** Answers false when the pane stays as it is, for somebody who writes. */
export function showOutlineBesideWriter(isShown: boolean): boolean {
  const wasShown = documentBody.classList.contains('has-outline');
  if (isShown === wasShown || !sourceEditorPane.contains(document.activeElement)) {
    showOutlinePane(isShown);
    return true;
  }
  const scroller = sourceEditorPane.querySelector('.cm-scroller');
  const scrollTop = scroller?.scrollTop;
  const width = widthOfText();
  showOutlinePane(isShown);
  if (widthOfText() === width) return true;
  showOutlinePane(wasShown);
  scroller?.scrollTo({ top: scrollTop ?? 0 });
  return false;
}
