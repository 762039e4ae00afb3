import { closeDocumentTab, type TabNavigationResult } from '../../document-tabs.js';
import { state } from '../core/state.js';
import {
  applyDocumentTabState,
  captureActiveDocumentLocation,
  currentTabStrip,
} from '../tabs/tab-state.js';
import { loadDocumentLocation } from './open-document.js';
import { showNoDocumentSelected } from './show-no-document.js';
import { mayLeaveDocument } from './writing/leave-document.js';

export async function closeTab(targetTabId: string): Promise<void> {
  await applyDocumentTabClosure(() => closeDocumentTab({ ...currentTabStrip(), targetTabId }));
}

/** Closes tabs; where the shown document goes with them, the tab that is active then is shown. */
export async function applyDocumentTabClosure(close: () => TabNavigationResult): Promise<void> {
  const leavesDocument = close().location?.path !== state.currentFile;
  if (leavesDocument && !(await mayLeaveDocument())) return;
  const previousTabId = state.activeTabId;
  captureActiveDocumentLocation();
  const result = close();
  applyDocumentTabState(result, { render: true, persist: true });
  const { location } = result;
  if (!location) {
    showNoDocumentSelected({ pushState: true });
  } else if (state.activeTabId !== previousTabId || location.path !== state.currentFile) {
    const { path, hash, scrollTop: restoreScrollTop } = location;
    await loadDocumentLocation(path, { hash, restoreScrollTop });
  }
}
