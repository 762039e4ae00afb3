import { closeDocumentTab, type TabNavigationResult } from '../../document-tabs.js';
import { state } from '../core/state.js';
import {
  applyDocumentTabState,
  captureActiveDocumentLocation,
  currentTabStrip,
  isActiveDocumentShown,
} from '../tabs/tab-state.js';
import { showActiveTab } from './open-document.js';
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
  applyDocumentTabState(close(), { render: true, persist: true });
  if (state.activeTabId === previousTabId && isActiveDocumentShown()) return;
  if (!(await showActiveTab())) showNoDocumentSelected({ pushState: true });
}
