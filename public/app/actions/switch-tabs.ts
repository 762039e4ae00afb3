import {
  activateDocumentTab,
  documentTabHistoryAvailability,
  moveDocumentTabHistory,
} from '../../document-tabs.js';
import { state } from '../core/state.js';
import { focusActiveDocumentSurface } from '../document/focus.js';
import { currentTabStrip, isActiveDocumentShown } from '../tabs/tab-state.js';
import { goTo } from './open-document.js';

/** One step back or forward in the active tab. */
export async function moveActiveDocumentTabHistory(direction: -1 | 1): Promise<boolean> {
  const { canGoBack, canGoForward } = documentTabHistoryAvailability(currentTabStrip());
  if (!(direction < 0 ? canGoBack : canGoForward)) return false;
  const move = () => moveDocumentTabHistory({ ...currentTabStrip(), direction });
  const target = move().location?.path;
  const load = await goTo(move);
  // A file that has gone is no place to stop at, and has left the history.
  const isPassed = load === 'gone' && target !== state.currentDocument?.path;
  return isPassed ? moveActiveDocumentTabHistory(direction) : load === 'shown';
}

export async function activateDocumentTabAndLoad(targetTabId: string): Promise<boolean> {
  const isShown = targetTabId === state.activeTabId && isActiveDocumentShown();
  const activate = () => activateDocumentTab({ ...currentTabStrip(), targetTabId });
  const load = isShown ? 'shown' : goTo(activate);
  // At once: whoever goes elsewhere meanwhile keeps their keys.
  focusActiveDocumentSurface();
  return (await load) === 'shown';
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
