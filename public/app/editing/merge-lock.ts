import { elements } from '../core/elements.js';

/** While a merge writes the shown document, nothing may be typed that it does not know of. */
export function setRemoteMergeLock(isLocked: boolean): void {
  const { documentWorkspace, sourceEditorPane, imagePopover, linkPopover } = elements;
  const surfaces = [sourceEditorPane, imagePopover, linkPopover, elements.frontmatterFieldPopover];
  for (const surface of surfaces) surface.inert = isLocked;
  sourceEditorPane.ariaDisabled = isLocked ? 'true' : null;
  documentWorkspace.classList.toggle('is-applying-remote-merge', isLocked);
  documentWorkspace.ariaBusy = isLocked ? 'true' : null;
}
