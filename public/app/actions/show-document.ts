import type { DocumentPayload } from '../../../src/types/documents.js';
import type { DocumentLocation } from '../../../src/types/workbench-session.js';
import { shouldReplaceDocumentHtml } from '../../document-refresh.js';
import { parseLineHash } from '../../line-selection.js';
import { readModePreference } from '../../mode-preference.js';
import { replaceCurrentDocumentUrl } from '../core/current-document.js';
import { applyDocumentStatus, isMarkdownDocument } from '../core/edit-right.js';
import { elements } from '../core/elements.js';
import { pathBasename } from '../core/paths.js';
import { persistWorkbenchSession } from '../core/session.js';
import { state } from '../core/state.js';
import { dropGivenUpText, recordTakenBack } from '../core/unsaved-text.js';
import { refreshDocumentChangePresentation } from '../document/change-marks.js';
import { hideChartTooltips, renderDocumentContent } from '../document/content.js';
import { updateDocumentActions } from '../document/document-actions.js';
import { hideNoDocumentSurface } from '../document/empty-state.js';
import { refreshDocumentSearch } from '../document/find.js';
import { elementOfFragment } from '../document/fragment.js';
import {
  moveSelectedLines,
  setSelectedLines,
  showSelectedLines,
} from '../document/line-selection.js';
import { documentChangeModelForDocument } from '../document/numbered-changes.js';
import { keepPlace, keepReadersKeys, showPlace, showScrollTop } from '../document/place.js';
import { updateSourceSyncStatus } from '../document/save-status.js';
import { showDocumentInEditor } from '../editing/editor-host.js';
import { closeLiveToolbar, followLiveToolbar } from '../editing/live-toolbar.js';
import { currentWorktree } from '../repository/worktrees.js';
import { updateDocumentHistoryControls } from '../tabs/tab-state.js';
import { updateLineSelectionUi } from './select-lines.js';
import { enforceCurrentRepoEditCapability, setMode } from './set-mode.js';
import { restInNewerText, showPlaceInEditor } from './writing/scroll-sync.js';

interface DisplayOptions {
  /** Where the reader goes. Without it they stay where they are, and the same lines stay selected. */
  readonly location?: DocumentLocation;
  readonly applySavedMode?: boolean;
  /** Show what a merge brought into the text. */
  readonly highlightEditorChanges?: boolean;
}

/** Where the reader left the document; one that was not read yet opens where its address points. */
function showPlaceOfDocument({ scrollTop, hash }: DocumentLocation): void {
  const target = scrollTop > 0 ? null : elementOfFragment(hash);
  if (scrollTop === 0 && state.selectedLines.size > 0) showSelectedLines();
  else if (target) showPlace(target);
  else showScrollTop(scrollTop);
  showPlaceInEditor(hash);
}

/** A document whose words were taken out of its file is shown with them. */
function withSavedWords(answer: DocumentPayload): DocumentPayload {
  if (answer.kind !== 'markdown' || !answer.takenBack) return answer;
  const { source, sourceHash, html, sourceLines } = answer.takenBack;
  return { ...answer, source, sourceHash, html, sourceLines };
}

/** The one way in which an answer becomes the shown document. */
export function applyDocumentData(
  answer: DocumentPayload,
  { location, applySavedMode = false, highlightEditorChanges = false }: DisplayOptions,
): void {
  const documentData = withSavedWords(answer);
  const goOnReading = location ? keepReadersKeys() : keepPlace();
  const replacesHtml = shouldReplaceDocumentHtml(state.currentDocument, documentData);
  dropGivenUpText();
  const previousDocument = state.currentDocument;
  if (previousDocument?.path !== documentData.path) {
    closeLiveToolbar();
    // Who asked for it may have the keys elsewhere, and hears that it is there.
    elements.shownDocument.textContent = pathBasename(documentData.path);
  }
  state.currentDocument = documentData;
  state.documentChangeModel = documentChangeModelForDocument(documentData);
  state.shownSinceCommit = currentWorktree()?.head ?? '';
  if (documentData !== answer) recordTakenBack();
  hideNoDocumentSurface();
  applyDocumentStatus(documentData);

  if (!isMarkdownDocument(documentData)) setSelectedLines([]);
  else if (location) {
    setSelectedLines(parseLineHash(location.hash, documentData.sourceLines.length));
  } else if (previousDocument) moveSelectedLines(previousDocument, documentData);

  if (applySavedMode) {
    const savedMode = readModePreference({ preferences: state.desktopPreferences });
    setMode(savedMode, { persist: false, focus: false });
  }
  enforceCurrentRepoEditCapability();
  updateSourceSyncStatus();
  updateDocumentActions();

  if (replacesHtml) {
    hideChartTooltips();
    renderDocumentContent(documentData, previousDocument);
  }
  showDocumentInEditor({ highlightChanges: highlightEditorChanges });
  refreshDocumentChangePresentation();
  updateLineSelectionUi();
  goOnReading();
  if (location) showPlaceOfDocument(location);
  else restInNewerText();
  replaceCurrentDocumentUrl();
  updateDocumentHistoryControls();
  refreshDocumentSearch();
  if (previousDocument) followLiveToolbar(previousDocument, documentData);
  persistWorkbenchSession();
}
