import { localizeDocument } from '../i18n.js';
import { completeWorkbenchStartup } from '../workbench-startup.js';
import { applyAppearancePreferences } from './actions/change-appearance.js';
import { loadSidebarFavorites } from './actions/favorites.js';
import { resetTreePolling } from './actions/follow-repository.js';
import { openDocumentOfStart } from './actions/open-first-document.js';
import { offerPdfExport } from './actions/pdf-export.js';
import { checkRemote, resetRemoteSyncPolling } from './actions/publishing/remote-check.js';
import {
  loadGitStatus,
  loadRepositories,
  loadTree,
  loadWorktrees,
} from './actions/refresh-repository.js';
import { restoreWorkbenchSessionForCurrentRepo } from './actions/restore-session.js';
import { resumePlace } from './actions/resume-place.js';
import { offerSaving } from './actions/save-for-app.js';
import { setMode } from './actions/set-mode.js';
import { showStartupError } from './actions/show-no-document.js';
import { documentUrl } from './core/current-document.js';
import { elements } from './core/elements.js';
import { apiUrl, dropEarlyResponses, requestEarly } from './core/requests.js';
import { startValues, t } from './core/start-values.js';
import { state } from './core/state.js';
import { applyShortcutTooltips } from './core/tooltips.js';
import { focusActiveDocumentSurface } from './document/focus.js';
import { preloadEditor } from './editing/editor-host.js';
import { migrateStoredTheme } from './frame/appearance.js';
import { restoreLayout } from './frame/layout.js';
import { guardPageHistory, wireEvents } from './input/wiring.js';
import { applyEditCapability } from './repository/status.js';
import {
  restoreTreeDirectoryState,
  seedInitialTreeDirectoryExpansion,
} from './sidebar/directory-states.js';
import { focusRestoredTreeItem, scrollTreeToCurrentFile } from './sidebar/tree-focus.js';

/** Runs what can wait once the page has nothing else to do; Safari cannot tell when. */
function whenIdle(work: () => void, options?: IdleRequestOptions): void {
  if ('requestIdleCallback' in window) requestIdleCallback(work, options);
  else setTimeout(work, 200);
}

/** The steps of the start wait for each other, but the server can work on all their answers at once. */
function requestStartAnswers(): void {
  for (const pathname of ['/api/repos', '/api/worktrees', '/api/favorites', '/api/tree']) {
    requestEarly(apiUrl(pathname));
  }
  if (state.canEdit) requestEarly(apiUrl('/api/git-status'));
  if (state.currentFile) requestEarly(documentUrl(state.currentFile));
  if (state.mode !== 'preview') preloadEditor();
}

/** One step after the other; the first that fails ends the start and is shown. */
async function startWorkbench(): Promise<void> {
  await loadRepositories();
  await loadWorktrees();
  await loadSidebarFavorites();
  restoreWorkbenchSessionForCurrentRepo({ requestedFile: startValues.requestedFile });
  restoreTreeDirectoryState();
  seedInitialTreeDirectoryExpansion();
  const isTreeWhereLeft = state.restoredTreeScrollTop !== null;
  await loadTree();
  // Git takes longest, and nobody needs it to read: it draws its marks when it has them.
  void loadGitStatus();
  await openDocumentOfStart();
  if (!isTreeWhereLeft) scrollTreeToCurrentFile();
  setMode(state.mode, { persist: false, focus: false });
  resetTreePolling();
  resetRemoteSyncPolling();
  // The first date that is written costs more than the document: that one is to be seen before.
  whenIdle(checkRemote, { timeout: 1000 });
}

requestStartAnswers();
localizeDocument(document, t);
applyEditCapability();
applyAppearancePreferences(startValues.userPreferences);
applyShortcutTooltips();
wireEvents();
offerPdfExport();
offerSaving();
migrateStoredTheme();
restoreLayout();
try {
  await startWorkbench();
} catch (error) {
  showStartupError(error);
}
dropEarlyResponses();
completeWorkbenchStartup({
  root: document.documentElement,
  loadingElement: elements.workbenchLoading,
});
focusRestoredTreeItem();
resumePlace().catch(() => undefined);
if (state.mode === 'preview' && document.activeElement === document.body) {
  focusActiveDocumentSurface();
}
guardPageHistory();
if (state.canEdit) whenIdle(preloadEditor);
