import { normalizeDocumentTabs, resolveActiveDocumentTabId } from '../../document-tabs.js';
import { workbenchSessionForLaunch, workbenchSessionForRepo } from '../../workbench-session.js';
import { restoreDocumentTabsForStartup } from '../../workbench-startup.js';
import { repositoryById } from '../core/edit-right.js';
import { state } from '../core/state.js';
import { restoreTreePosition } from '../sidebar/tree-focus.js';
import { applyDocumentTabState, ensureDocumentTab } from '../tabs/tab-state.js';

/** Applied again at the start for the worktree that the server confirmed. */
export function restoreWorkbenchSessionForCurrentRepo({
  requestedFile = '',
}: { readonly requestedFile?: string } = {}): void {
  const session = workbenchSessionForLaunch(
    state.workbenchSessions,
    state.currentWorktreeId,
    requestedFile,
  );
  if (!session) {
    ensureDocumentTab(repositoryById(state.currentRepo)?.defaultFile ?? '');
    return;
  }
  restoreDocumentTabsForStartup({
    session,
    normalizeTabs: normalizeDocumentTabs,
    resolveActiveTabId: resolveActiveDocumentTabId,
    applyTabState: (tabs) => applyDocumentTabState(tabs, { render: true, revealActive: true }),
  });
  const lastFile = workbenchSessionForRepo(
    state.workbenchSessions,
    state.currentWorktreeId,
  )?.activeTabPath;
  restoreTreePosition(session);
  if (state.currentFile !== lastFile) state.restoredTreeScrollTop = null;
}
