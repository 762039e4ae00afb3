import type { DocumentPayload } from '../../../src/types/documents.js';
import { shouldReplaceDocumentHtml } from '../../document-refresh.js';
import { parseLineHash, sortedLines } from '../../line-selection.js';
import { readModePreference } from '../../mode-preference.js';
import { replaceCurrentDocumentUrl } from '../core/current-document.js';
import { applyDocumentStatus, isMarkdownDocument } from '../core/edit-right.js';
import { persistWorkbenchSession } from '../core/session.js';
import { state } from '../core/state.js';
import { dropGivenUpText } from '../core/unsaved-text.js';
import {
  documentChangeModelForDocument,
  refreshDocumentChangePresentation,
} from '../document/change-marks.js';
import { hideChartTooltips, renderDocumentContent } from '../document/content.js';
import { updateDocumentActions } from '../document/document-actions.js';
import { hideNoDocumentSurface } from '../document/empty-state.js';
import { refreshDocumentSearch } from '../document/find.js';
import { showFragment } from '../document/fragment.js';
import {
  moveSelectedLines,
  setSelectedLines,
  showSelectedLines,
} from '../document/line-selection.js';
import { updateSourceSyncStatus } from '../document/save-status.js';
import { holdPlace, placeToKeep } from '../document/scroll.js';
import { scrollPreviewToSourceLine } from '../document/source-places.js';
import { showDocumentInEditor } from '../editing/editor-host.js';
import { closeLiveToolbar, followLiveToolbar } from '../editing/live-toolbar.js';
import { currentWorktree } from '../repository/worktrees.js';
import { updateDocumentHistoryControls } from '../tabs/tab-state.js';
import { updateLineSelectionUi } from './select-lines.js';
import { enforceCurrentRepoEditCapability, setMode } from './set-mode.js';
import { showPlaceInEditor } from './writing/scroll-sync.js';

interface DisplayOptions {
  /** Take the selected lines from the fragment instead of keeping them. */
  readonly resetSelectionFromHash?: boolean;
  readonly initialHash?: string;
  readonly preserveScroll?: boolean;
  readonly restoreScrollTop?: number;
  readonly forceReplace?: boolean;
  readonly applySavedMode?: boolean;
  /** Show what a merge brought into the text. */
  readonly highlightEditorChanges?: boolean;
}

/** Shows what the document's address points at; answers whether it has that. */
function showAddressedPlace(hash: string): boolean {
  if (showSelectedLines() || showFragment(hash)) return true;
  // A blank line has no number in the rendered document.
  const [line] = sortedLines(state.selectedLines);
  if (line !== undefined) scrollPreviewToSourceLine(line);
  return line !== undefined;
}

/** Where the reader left the document; one that was not read yet opens where its address points. */
function showPlace(scrollTop: number, hash: string): void {
  if (scrollTop > 0 || !showAddressedPlace(hash)) holdPlace(scrollTop);
  showPlaceInEditor(hash);
}

/** The one way in which an answer becomes the shown document. */
export function applyDocumentData(
  documentData: DocumentPayload,
  {
    resetSelectionFromHash = false,
    initialHash = '',
    preserveScroll = false,
    restoreScrollTop = 0,
    forceReplace = false,
    applySavedMode = false,
    highlightEditorChanges = false,
  }: DisplayOptions = {},
): void {
  const keptScrollTop = preserveScroll ? placeToKeep() : 0;
  const replacesHtml =
    forceReplace || shouldReplaceDocumentHtml(state.currentDocument, documentData);
  dropGivenUpText();
  const previousDocument = state.currentDocument;
  if (previousDocument?.path !== documentData.path) closeLiveToolbar();
  state.currentDocument = documentData;
  state.documentChangeModel = documentChangeModelForDocument(documentData);
  state.shownSinceCommit = currentWorktree()?.head ?? '';
  state.currentFile = documentData.path;
  hideNoDocumentSurface();
  applyDocumentStatus(documentData);

  if (!isMarkdownDocument(documentData)) setSelectedLines([]);
  else if (resetSelectionFromHash) {
    setSelectedLines(parseLineHash(initialHash, documentData.sourceLines.length));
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
    renderDocumentContent(documentData, forceReplace ? null : previousDocument);
  }
  showDocumentInEditor({ highlightChanges: highlightEditorChanges });
  refreshDocumentChangePresentation();
  updateLineSelectionUi();
  if (preserveScroll) holdPlace(keptScrollTop);
  else showPlace(restoreScrollTop, initialHash);
  replaceCurrentDocumentUrl();
  updateDocumentHistoryControls();
  refreshDocumentSearch();
  if (previousDocument) followLiveToolbar(previousDocument, documentData);
  persistWorkbenchSession();
}
