import type { DocumentPayload } from '../../../src/types/documents.js';
import { shouldReplaceDocumentHtml } from '../../document-refresh.js';
import { parseLineHash } from '../../line-selection.js';
import { readModePreference } from '../../mode-preference.js';
import { createElement } from '../core/create-element.js';
import { elements } from '../core/elements.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import {
  applyDocumentStatus,
  applyEditCapability,
  enforceCurrentRepoEditCapability,
  isMarkdownDocument,
} from '../core/edit-right.js';
import { markCurrentFile } from '../sidebar/tree.js';
import { persistWorkbenchSession, replaceCurrentDocumentUrl } from '../core/session.js';
import { renderDocumentTabs } from '../tabs/tab-strip.js';
import { applyDocumentTabState, updateDocumentHistoryControls } from '../tabs/tab-state.js';
import { hideChartTooltips, renderDocumentContent } from '../document/content.js';
import { resetDocumentWatch, resetStatusPolling } from './follow-document.js';
import { showFragment } from '../document/fragment.js';
import { showSelectedLines, updateLineSelectionUi } from '../document/line-selection.js';
import { hideDocumentOutline, renderDocumentOutline } from '../document/outline.js';
import { beginDocumentNavigation } from './open-document.js';
import { holdPlace } from '../document/scroll.js';
import { setMode } from '../document/view-mode.js';

interface DisplayOptions {
  /** Take the selected lines from the fragment instead of keeping them. */
  readonly resetSelectionFromHash?: boolean;
  readonly initialHash?: string;
  readonly preserveScroll?: boolean;
  readonly restoreScrollTop?: number;
  readonly forceReplace?: boolean;
  readonly applySavedMode?: boolean;
}

function selectLines(lines: readonly number[]): void {
  state.selectedLines = new Set(lines);
  state.selectionAnchor = lines.at(-1) ?? null;
}

/** Where the reader left the document; one that was not read yet opens where its address points. */
function showPlace(scrollTop: number, hash: string): void {
  if (scrollTop > 0 || !(showSelectedLines() || showFragment(hash))) holdPlace(scrollTop);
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
  }: DisplayOptions = {},
): void {
  const keptScrollTop = preserveScroll ? elements.documentContent.scrollTop : 0;
  const replacesHtml =
    forceReplace || shouldReplaceDocumentHtml(state.currentDocument, documentData);
  state.currentDocument = documentData;
  state.currentFile = documentData.path;
  hideNoDocumentSurface();
  state.lastWrittenHash = documentData.sourceHash || state.lastWrittenHash;
  applyDocumentStatus(documentData);

  if (!isMarkdownDocument(documentData)) selectLines([]);
  else if (resetSelectionFromHash) {
    selectLines(parseLineHash(initialHash, documentData.sourceLines.length));
  }

  if (applySavedMode) {
    const savedMode = readModePreference({ preferences: state.desktopPreferences });
    setMode(savedMode, { persist: false, focus: false });
  }
  enforceCurrentRepoEditCapability();

  if (replacesHtml) {
    hideChartTooltips();
    renderDocumentContent(documentData);
  }
  if (isMarkdownDocument(documentData)) renderDocumentOutline();
  updateLineSelectionUi();
  if (preserveScroll) holdPlace(keptScrollTop);
  else showPlace(restoreScrollTop, initialHash);
  replaceCurrentDocumentUrl();
  updateDocumentHistoryControls();
  persistWorkbenchSession();
}

function clearDocument(): void {
  state.currentDocument = null;
  selectLines([]);
}

/** The empty state: no document, no tabs. */
export function showNoDocumentSelected({
  pushState = false,
}: { readonly pushState?: boolean } = {}): void {
  beginDocumentNavigation();
  state.currentFile = '';
  clearDocument();
  applyDocumentTabState({ tabs: [], activeTabId: '' });
  setMode('preview', { persist: false, focus: false });
  showNoDocumentSurface();
  updateLineSelectionUi();
  renderDocumentTabs();
  markCurrentFile();
  resetStatusPolling();
  resetDocumentWatch();
  if (pushState) replaceCurrentDocumentUrl();
  persistWorkbenchSession();
}

function showNoDocumentSurface(): void {
  elements.documentWorkspace.classList.add('is-empty');
  elements.documentEmptyState.hidden = false;
  hideDocumentOutline();
  elements.documentContent.replaceChildren();
  elements.documentContent.scrollTop = 0;
  elements.sourceSplitter.hidden = true;
  elements.sourceEditorPane.hidden = true;
}

function hideNoDocumentSurface(): void {
  elements.documentWorkspace.classList.remove('is-empty');
  elements.documentEmptyState.hidden = true;
}

/** A message in place of the document; tabs, mode and polling stay as they are. */
export function showStartupError(error: unknown): void {
  const message = error instanceof Error ? error.message : t('error.load');
  clearDocument();
  hideNoDocumentSurface();
  elements.documentContent.replaceChildren(createElement('p', 'error-message', {}, [message]));
  hideDocumentOutline();
  renderDocumentTabs();
  applyEditCapability();
  updateLineSelectionUi();
}
