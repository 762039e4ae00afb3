import type { WorkbenchSession } from '../../../src/types/workbench-session.js';
import { normalizeWorkbenchSessions, serializeWorkbenchSession } from '../../workbench-session.js';
import { elements } from './elements.js';
import { persistAppPreference, storeLocally } from './preferences.js';
import { state } from './state.js';
import { readWorkbenchSessions, WORKBENCH_SESSION_STORAGE_KEY } from './stored-sessions.js';

const SESSION_WRITE_DELAY_MS = 250;

function serializeCurrentWorkbenchSession(): WorkbenchSession {
  return serializeWorkbenchSession({
    tabs: state.documentTabs,
    activeTabId: state.activeTabId,
    activeTabPath: state.currentFile,
    treeScrollTop: state.restoredTreeScrollTop ?? elements.fileTree.scrollTop,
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
    // Another page of this address may have written since: the next server takes the same port.
    ...(!state.desktopPreferencesAvailable && readWorkbenchSessions(null)),
    [state.currentWorktreeId]: serializeCurrentWorkbenchSession(),
  });
  storeLocally(WORKBENCH_SESSION_STORAGE_KEY, JSON.stringify(state.workbenchSessions));
  persistAppPreference('workbenchSessions', state.workbenchSessions, { keepalive: immediate });
}

export function scheduleWorkbenchSessionPersist(): void {
  if (state.workbenchSessionTimer !== null) clearTimeout(state.workbenchSessionTimer);
  state.workbenchSessionTimer = window.setTimeout(persistWorkbenchSession, SESSION_WRITE_DELAY_MS);
}
