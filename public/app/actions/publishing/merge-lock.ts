import { elements } from '../../core/elements.js';
import { setInert } from '../../core/focus.js';
import { WRITE_LIMIT_MS } from '../../core/requests.js';
import { writeEarlyKeys } from '../../document/early-keys.js';
import { focusActiveDocumentSurface } from '../../document/focus.js';

let limit: number | undefined;

function setRemoteMergeLock(isLocked: boolean): void {
  clearTimeout(limit);
  if (isLocked) limit = window.setTimeout(setRemoteMergeLock, WRITE_LIMIT_MS, false);
  const { documentWorkspace, sourceEditorPane, imagePopover, linkPopover } = elements;
  const isWriting = document.activeElement?.matches('.cm-content') === true;
  const surfaces = [sourceEditorPane, imagePopover, linkPopover, elements.frontmatterFieldPopover];
  for (const surface of surfaces) setInert(surface, isLocked);
  sourceEditorPane.ariaDisabled = isLocked ? 'true' : null;
  documentWorkspace.classList.toggle('is-applying-remote-merge', isLocked);
  documentWorkspace.ariaBusy = isLocked ? 'true' : null;
  // What is typed meanwhile is written afterwards.
  if (isLocked && isWriting) focusActiveDocumentSurface();
  else if (!isLocked) writeEarlyKeys();
}

/**
 * While a merge writes the shown document, nothing is typed that it does not know of. Nobody waits for
 * a slow one: what they write then is joined with it when it is saved.
 */
export async function whileMergeLocked(merge: () => Promise<void>): Promise<void> {
  // Cells and components keep their keys: what these write is joined with the merge in any case.
  const isBesideText = document.activeElement?.closest('[data-keys-beside-text]');
  if (!isBesideText) setRemoteMergeLock(true);
  try {
    await merge();
  } finally {
    setRemoteMergeLock(false);
  }
}
