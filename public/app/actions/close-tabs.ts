import { closeDocumentTab, type TabNavigationResult } from '../../document-tabs.js';
import { beginDocumentNavigation, replaceCurrentDocumentUrl } from '../core/current-document.js';
import { state } from '../core/state.js';
import { latestKeys, leaveShownText } from '../document/early-keys.js';
import { applyDocumentTabState, currentTabStrip } from '../tabs/tab-state.js';
import { untilEarlierWordsAreWritten } from './load-document.js';
import { showActiveTab } from './open-document.js';
import { showNoDocumentSelected } from './show-no-document.js';
import { endTabStep, returnToShownDocument, stepTabs } from './step-tabs.js';
import { mayLeaveDocument } from './writing/leave-document.js';
import { offerWords } from './writing/offer-words.js';

export async function closeTab(targetTabId: string): Promise<void> {
  await applyDocumentTabClosure(() => closeDocumentTab({ ...currentTabStrip(), targetTabId }));
}

/** Closes tabs; where the active document goes with them, the tab that is active then is shown. */
export async function applyDocumentTabClosure(close: () => TabNavigationResult): Promise<void> {
  const { activeTabId, location } = close();
  if (activeTabId === state.activeTabId && location?.path === state.currentFile) {
    applyDocumentTabState(close(), { render: true, persist: true });
    return;
  }
  stepTabs(close);
  if (await showActiveTab()) return;
  const requestId = beginDocumentNavigation();
  state.awaited = 'document';
  leaveShownText();
  const askedAt = performance.now();
  await untilEarlierWordsAreWritten();
  const mayLeave = await mayLeaveDocument(askedAt);
  if (requestId !== state.documentNavigationRequestId) return;
  state.awaited = null;
  if (mayLeave) {
    endTabStep();
    showNoDocumentSelected();
    replaceCurrentDocumentUrl();
  } else {
    returnToShownDocument();
    void offerWords(latestKeys(), askedAt);
  }
}
