import { activeDocumentLocation, removeDocumentTabPath } from '../../document-tabs.js';
import { firstDocumentPath, hasTreeItem } from '../../file-tree-visibility.js';
import { startValues } from '../core/start-values.js';
import { state } from '../core/state.js';
import { applyDocumentTabState, currentTabStrip } from '../tabs/tab-state.js';
import { loadDocumentLocation, navigateDocumentLocation } from './open-document.js';
import { showNoDocumentSelected } from './show-no-document.js';

/** The launcher's address names it also where a repository has no document at all. */
const USUAL_DOCUMENT = 'README.md';

/** Where the page's address points in the document, or where the reader left it. */
async function loadWhereLeft(): Promise<boolean> {
  const { hash } = window.location;
  const left = hash ? null : activeDocumentLocation(currentTabStrip());
  return loadDocumentLocation(state.currentFile, {
    applySavedMode: true,
    hash: left?.hash ?? hash,
    restoreScrollTop: left?.scrollTop ?? 0,
  });
}

/** Whoever closed the last document finds none open when they come back. */
export async function openDocumentOfStart(): Promise<void> {
  const isLeftWithout =
    state.currentFile === '' && Object.hasOwn(state.workbenchSessions, state.currentWorktreeId);
  if (isLeftWithout) showNoDocumentSelected();
  else await openFirstDocument();
}

/**
 * The document that the page begins with: the one asked for, else one of the last session's tabs,
 * else the first there is. Tabs of files that have gone close.
 */
export async function openFirstDocument(): Promise<void> {
  // Nobody asked for the usual first document, so nobody misses it either.
  const isAskedFor = startValues.file !== '' && startValues.file !== USUAL_DOCUMENT;
  const isWanted = isAskedFor || hasTreeItem(state.tree, state.currentFile);
  if (isWanted && (await loadWhereLeft())) return;
  while (state.currentFile) {
    const filePath = state.currentFile;
    const remaining = removeDocumentTabPath({ ...currentTabStrip(), filePath });
    applyDocumentTabState(remaining, { render: true });
    state.currentFile = remaining.location?.path ?? '';
    if (state.currentFile && (await loadWhereLeft())) return;
  }
  const path = firstDocumentPath(state.tree);
  const isOpen =
    path !== '' && (await navigateDocumentLocation({ path }, { applySavedMode: true }));
  if (!isOpen) showNoDocumentSelected();
}
