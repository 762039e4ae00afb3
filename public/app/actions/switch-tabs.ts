import {
  activateDocumentTab,
  documentTabHistoryAvailability,
  moveDocumentTabHistory,
} from '../../document-tabs.js';
import { beginDocumentNavigation } from '../core/current-document.js';
import { state } from '../core/state.js';
import { focusActiveDocumentSurface, isWritingElsewhere } from '../document/focus.js';
import { currentTabStrip, isActiveDocumentShown } from '../tabs/tab-state.js';
import { loadTabLocation } from './open-document.js';

/** The tab that becomes active when its document is there; empty while none is awaited. */
let awaitedTabId = '';

/** One step back or forward in the active tab. */
export async function moveActiveDocumentTabHistory(direction: -1 | 1): Promise<boolean> {
  const { canGoBack, canGoForward } = documentTabHistoryAvailability(currentTabStrip());
  const move = () => moveDocumentTabHistory({ ...currentTabStrip(), direction });
  const target = move().location;
  if (!target || !(direction < 0 ? canGoBack : canGoForward)) return false;
  const load = await loadTabLocation(target, move);
  // A file that has gone is no place to stop at, and has left the history.
  const isPassed = load === 'gone' && target.path !== state.currentDocument?.path;
  return isPassed ? moveActiveDocumentTabHistory(direction) : load === 'shown';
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
  if (isShown) {
    // Whoever comes back to it does not wait for another one any more.
    if (awaitedTabId) beginDocumentNavigation();
    awaitedTabId = '';
  } else {
    awaitedTabId = targetTabId;
    const load = await loadTabLocation(target, activate);
    if (awaitedTabId === targetTabId) awaitedTabId = '';
    if (load !== 'shown') return false;
  }
  if (!isWritingElsewhere(activeElement)) focusActiveDocumentSurface();
  return true;
}

/** To the previous (-1) or next (1) tab, around the ends. */
export async function switchToAdjacentDocumentTab(direction: -1 | 1): Promise<void> {
  const tabs = state.documentTabs;
  if (tabs.length < 2) return;
  const position = Math.max(
    0,
    tabs.findIndex(({ id }) => id === (awaitedTabId || state.activeTabId)),
  );
  const next = tabs.at((position + direction) % tabs.length);
  if (next) await activateDocumentTabAndLoad(next.id);
}
