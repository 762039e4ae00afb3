import {
  activateDocumentTab,
  documentTabHistoryAvailability,
  moveDocumentTabHistory,
  removeDocumentTabPath,
} from '../../document-tabs.js';
import { state } from '../core/state.js';
import { focusActiveDocumentSurface, isWritingElsewhere } from '../document/focus.js';
import {
  applyDocumentTabState,
  currentTabStrip,
  isActiveDocumentShown,
} from '../tabs/tab-state.js';
import { loadTabLocation } from './open-document.js';

/** One step back or forward in the active tab. */
export async function moveActiveDocumentTabHistory(direction: -1 | 1): Promise<boolean> {
  const { canGoBack, canGoForward } = documentTabHistoryAvailability(currentTabStrip());
  const move = () => moveDocumentTabHistory({ ...currentTabStrip(), direction });
  const target = move().location;
  if (!target || !(direction < 0 ? canGoBack : canGoForward)) return false;
  if (await loadTabLocation(target, move)) return true;
  const { path: filePath } = target;
  if (filePath !== state.goneFile) return false;
  // A file that has gone is no place to stop at.
  applyDocumentTabState(removeDocumentTabPath({ ...currentTabStrip(), filePath }));
  return moveActiveDocumentTabHistory(direction);
}

export async function activateDocumentTabAndLoad(targetTabId: string): Promise<boolean> {
  // The tab may be closed while its document is on its way.
  const activate = () =>
    state.documentTabs.some(({ id }) => id === targetTabId)
      ? activateDocumentTab({ ...currentTabStrip(), targetTabId })
      : null;
  const target = activate()?.location;
  if (!target) return false;
  const { activeElement } = document;
  const isShown = targetTabId === state.activeTabId && isActiveDocumentShown();
  if (!isShown && !(await loadTabLocation(target, activate))) return false;
  if (!isWritingElsewhere(activeElement)) focusActiveDocumentSurface();
  return true;
}

/** To the previous (-1) or next (1) tab, around the ends. */
export async function switchToAdjacentDocumentTab(direction: -1 | 1): Promise<void> {
  const tabs = state.documentTabs;
  if (tabs.length < 2) return;
  const position = Math.max(
    0,
    tabs.findIndex(({ id }) => id === state.activeTabId),
  );
  const next = tabs.at((position + direction) % tabs.length);
  if (next) await activateDocumentTabAndLoad(next.id);
}
