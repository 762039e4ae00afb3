import type { WorkbenchSession } from '../../../src/types/workbench-session.js';
import { normalizeDocumentTabs, resolveActiveDocumentTabId } from '../../document-tabs.js';
import { hashFromLines } from '../../line-selection.js';
import {
  normalizeWorkbenchSessions,
  serializeWorkbenchSession,
  workbenchSessionForLaunch,
} from '../../workbench-session.js';
import { restoreDocumentTabsForStartup } from '../../workbench-startup.js';
import { elements } from './elements.js';
import { state } from './state.js';
import { WORKBENCH_SESSION_STORAGE_KEY } from './stored-sessions.js';
import { setCurrentFile } from '../actions/open-document.js';
import { persistAppPreference, storeLocally } from './preferences.js';
import { restoreTreePosition } from '../sidebar/tree-focus.js';
import { applyDocumentTabState, captureActiveDocumentLocation } from '../tabs/tab-state.js';

const SESSION_WRITE_DELAY_MS = 250;

function serializeCurrentWorkbenchSession(): WorkbenchSession {
  return serializeWorkbenchSession({
    tabs: state.documentTabs,
    activeTabId: state.activeTabId,
    activeTabPath: state.activeTabPath,
    treeScrollTop: elements.fileTree.scrollTop,
    ...(state.lastTreeFocus ? { treeFocus: state.lastTreeFocus } : {}),
  });
}

export function persistWorkbenchSession({
  immediate = false,
}: { readonly immediate?: boolean } = {}): void {
  // What was to be written soon is written with this.
  if (state.workbenchSessionTimer !== null) clearTimeout(state.workbenchSessionTimer);
  state.workbenchSessionTimer = null;
  if (!state.currentWorktreeId) return;
  state.workbenchSessions = normalizeWorkbenchSessions({
    ...state.workbenchSessions,
    [state.currentWorktreeId]: serializeCurrentWorkbenchSession(),
  });
  storeLocally(WORKBENCH_SESSION_STORAGE_KEY, JSON.stringify(state.workbenchSessions));
  persistAppPreference('workbenchSessions', state.workbenchSessions, { keepalive: immediate });
}

/** Takes over the sessions as the desktop shell stored them. */
export function adoptWorkbenchSessions(sessions: unknown): void {
  state.workbenchSessions = normalizeWorkbenchSessions(sessions);
}

export function scheduleWorkbenchSessionPersist(): void {
  if (state.workbenchSessionTimer !== null) clearTimeout(state.workbenchSessionTimer);
  state.workbenchSessionTimer = window.setTimeout(persistWorkbenchSession, SESSION_WRITE_DELAY_MS);
}

/** Writes at once, for a page that is about to go. */
export function flushWorkbenchSessionPreference(): void {
  captureActiveDocumentLocation();
  persistWorkbenchSession({ immediate: true });
}

/** Applied again at the start for the worktree that the server confirmed. */
export function restoreWorkbenchSessionForCurrentRepo({
  requestedFile = '',
}: { readonly requestedFile?: string } = {}): void {
  const session = workbenchSessionForLaunch(
    state.workbenchSessions,
    state.currentWorktreeId,
    requestedFile,
  );
  if (!session) return;
  restoreDocumentTabsForStartup({
    session,
    normalizeTabs: normalizeDocumentTabs,
    resolveActiveTabId: resolveActiveDocumentTabId,
    applyTabState: (tabs) => applyDocumentTabState(tabs, { render: true, revealActive: true }),
  });
  setCurrentFile(state.activeTabPath);
  restoreTreePosition(session);
}

/** The page's address always names what is shown; moving through documents is the tabs' own history. */
export function replaceCurrentDocumentUrl(): void {
  const repo = state.currentRepo;
  const file = state.currentDocument?.path ?? '';
  const query = new URLSearchParams({ repo, ...(file ? { file } : {}) });
  const hash = file ? hashFromLines(state.selectedLines) : '';
  window.history.replaceState({ repo, file }, '', `/?${query.toString()}${hash}`);
}
