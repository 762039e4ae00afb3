import { createElement } from '../../create-element.js';
import { emptyDocumentChangeModel } from '../../document-changes.js';
import { beginDocumentNavigation } from '../core/current-document.js';
import { elements } from '../core/elements.js';
import { persistWorkbenchSession } from '../core/session.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { dropGivenUpText } from '../core/unsaved-text.js';
import { refreshDocumentChangePresentation } from '../document/change-marks.js';
import { updateDocumentActions } from '../document/document-actions.js';
import { writeEarlyKeys } from '../document/early-keys.js';
import { hideNoDocumentSurface, showNoDocumentSurface } from '../document/empty-state.js';
import { closeDocumentSearch } from '../document/find.js';
import { setSelectedLines } from '../document/line-selection.js';
import { hideDocumentOutline } from '../document/outline.js';
import { updateSourceSyncStatus } from '../document/save-status.js';
import { commitOpenCell, showDocumentInEditor } from '../editing/editor-host.js';
import { closeLiveToolbar } from '../editing/live-toolbar.js';
import { applyEditCapability } from '../repository/status.js';
import { markCurrentFile } from '../sidebar/tree.js';
import { applyDocumentTabState } from '../tabs/tab-state.js';
import { renderDocumentTabs } from '../tabs/tab-strip.js';
import { resetDocumentWatch, resetStatusPolling } from './follow-document.js';
import { updateLineSelectionUi } from './select-lines.js';
import { enforceCurrentRepoEditCapability, setMode } from './set-mode.js';

function clearDocument(): void {
  closeDocumentSearch({ restoreFocus: false });
  closeLiveToolbar();
  dropGivenUpText();
  state.currentDocument = null;
  elements.shownDocument.textContent = '';
  updateSourceSyncStatus();
  state.documentChangeModel = emptyDocumentChangeModel();
  refreshDocumentChangePresentation();
  showDocumentInEditor();
  updateDocumentActions();
  setSelectedLines([]);
  markCurrentFile();
  resetStatusPolling();
  resetDocumentWatch();
}

/** The empty state: no document, no tabs. */
export function showNoDocumentSelected(): void {
  beginDocumentNavigation();
  state.awaited = null;
  state.showDeletedChanges = false;
  clearDocument();
  applyDocumentTabState({ tabs: [], activeTabId: '' });
  setMode('preview', { persist: false, focus: false });
  applyEditCapability();
  showNoDocumentSurface();
  updateLineSelectionUi();
  renderDocumentTabs();
  writeEarlyKeys();
  persistWorkbenchSession();
}

/** A message in place of the active tab's document; the tabs stay as they are. */
export function showStartupError(error: unknown): void {
  const message = error instanceof Error ? error.message : t('error.load');
  commitOpenCell();
  clearDocument();
  hideNoDocumentSurface();
  elements.documentContent.replaceChildren(createElement('p', 'error-message', {}, [message]));
  hideDocumentOutline();
  renderDocumentTabs();
  enforceCurrentRepoEditCapability();
  updateLineSelectionUi();
}
