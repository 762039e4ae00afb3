import {
  documentTabHistoryAvailability,
  navigateDocumentTab,
  normalizeDocumentTabs,
  replaceDocumentTabPath,
  resolveActiveDocumentTabId,
  type TabNavigationResult,
  updateActiveDocumentTabLocation,
} from '../../document-tabs.js';
import { hashFromLines } from '../../line-selection.js';
import { elements } from '../core/elements.js';
import { persistWorkbenchSession } from '../core/session.js';
import { state } from '../core/state.js';
import { renderDocumentTabs, revealActiveDocumentTab } from './tab-strip.js';

interface AppliedTabState {
  readonly tabs: TabNavigationResult['tabs'];
  readonly activeTabId: string;
  readonly activeTabPath?: string;
}

interface ApplyOptions {
  readonly render?: boolean;
  readonly persist?: boolean;
  readonly revealActive?: boolean;
}

/** The open tabs as the operations on them take them. */
export function currentTabStrip(): Pick<TabNavigationResult, 'tabs' | 'activeTabId'> {
  return { tabs: state.documentTabs, activeTabId: state.activeTabId };
}

/** The one way in which the page's tabs change. It loads no document. */
export function applyDocumentTabState(
  result: AppliedTabState,
  { render = false, persist = false, revealActive = false }: ApplyOptions = {},
): void {
  const tabs = normalizeDocumentTabs(result.tabs);
  const { activeTabId, activeTabPath: activePath } = result;
  state.documentTabs = tabs;
  state.activeTabId = resolveActiveDocumentTabId({ tabs, activeTabId, activePath });
  state.currentFile = tabs.find(({ id }) => id === state.activeTabId)?.path ?? '';
  updateDocumentHistoryControls();
  if (render) renderDocumentTabs();
  if (revealActive) revealActiveDocumentTab();
  if (persist) persistWorkbenchSession();
}

export function updateDocumentHistoryControls(): void {
  const { canGoBack, canGoForward } = documentTabHistoryAvailability(currentTabStrip());
  elements.historyBack.disabled = !canGoBack;
  elements.historyForward.disabled = !canGoForward;
}

/** Not so while another document loads for a tab that has become active, or when that failed. */
export function isActiveDocumentShown(): boolean {
  return state.activeTabId !== '' && state.currentFile === state.currentDocument?.path;
}

/** How far down the reader is. */
export function readersScrollTop(): number {
  const { heldPlace } = state;
  const { documentContent } = elements;
  // While pictures are on their way, the document may be too short for the place.
  const isOnTheWay = heldPlace?.element === documentContent;
  return Math.round(isOnTheWay ? -heldPlace.distance : documentContent.scrollTop);
}

/** Remembers in the tab's history where the reader is, before the page goes elsewhere. */
export function captureActiveDocumentLocation(): void {
  if (!isActiveDocumentShown()) return;
  const location = { hash: hashFromLines(state.selectedLines), scrollTop: readersScrollTop() };
  applyDocumentTabState(updateActiveDocumentTabLocation({ ...currentTabStrip(), location }));
}

export function replaceOpenDocumentTabPath(fromPath: string, toPath: string): void {
  const strip = currentTabStrip();
  const tabs = replaceDocumentTabPath({ ...strip, fromPath, toPath });
  applyDocumentTabState({ ...strip, tabs }, { render: true, persist: true });
}

/** At the start a document without a tab gets one. */
export function ensureDocumentTab(path: string): void {
  if (!path || state.activeTabId) return;
  const location = { path };
  const opened = navigateDocumentTab({ ...currentTabStrip(), location, behavior: 'foreground' });
  applyDocumentTabState(opened, { render: true });
}
