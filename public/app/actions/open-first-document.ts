import { removeDocumentTabPath, updateActiveDocumentTabLocation } from '../../document-tabs.js';
import { firstDocumentPath, hasTreeItem } from '../../file-tree-visibility.js';
import { startValues } from '../core/start-values.js';
import { state } from '../core/state.js';
import { applyDocumentTabState, currentTabStrip, ensureDocumentTab } from '../tabs/tab-state.js';
import { showActiveTab } from './open-document.js';
import { showNoDocumentSelected } from './show-no-document.js';

/** The launcher's address names it also where a repository has no document at all. */
const USUAL_DOCUMENT = 'README.md';

/** Whoever closed the last document finds none open when they come back. */
export async function openDocumentOfStart(): Promise<void> {
  const isLeftWithout =
    state.currentFile === '' && Object.hasOwn(state.workbenchSessions, state.currentWorktreeId);
  if (isLeftWithout) {
    showNoDocumentSelected();
    return;
  }
  const { hash } = window.location;
  // Where the page's address points, else where the reader left the document.
  if (hash) {
    const location = { hash, scrollTop: 0 };
    applyDocumentTabState(updateActiveDocumentTabLocation({ ...currentTabStrip(), location }));
  }
  await openFirstDocument();
}

/**
 * The document that the page begins with: the one asked for, else one of the last session's tabs,
 * else the first there is.
 */
export async function openFirstDocument(): Promise<void> {
  const { currentFile: filePath } = state;
  // Nobody asked for the usual first document, so nobody misses it either.
  const isAskedFor = startValues.file !== '' && startValues.file !== USUAL_DOCUMENT;
  if (!isAskedFor && !hasTreeItem(state.tree, filePath)) {
    const remaining = removeDocumentTabPath({ ...currentTabStrip(), filePath });
    applyDocumentTabState(remaining, { render: true });
  }
  if (await showActiveTab({ applySavedMode: true })) return;
  ensureDocumentTab(firstDocumentPath(state.tree));
  if (!(await showActiveTab({ applySavedMode: true }))) showNoDocumentSelected();
}
