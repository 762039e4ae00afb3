import { elements } from '../core/elements.js';

/** While a merge writes the shown document, nothing may be typed that it does not know of. */
export function setRemoteMergeLock(isLocked: boolean): void {
  const { documentWorkspace, sourceEditorPane } = elements;
  sourceEditorPane.inert = isLocked;
  sourceEditorPane.ariaDisabled = isLocked ? 'true' : null;
  documentWorkspace.classList.toggle('is-applying-remote-merge', isLocked);
  documentWorkspace.ariaBusy = isLocked ? 'true' : null;
}
