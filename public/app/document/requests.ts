import type { DocumentPayload } from '../../../src/types/documents.js';
import type { DocumentLocation } from '../../../src/types/workbench-session.js';
import {
  activateDocumentTab,
  activeDocumentLocation,
  moveDocumentTabHistory,
  navigateDocumentTab,
  type TabBehavior,
  type TabNavigationResult,
} from '../../document-tabs.js';
import { apiUrl, requestJson } from '../core/requests.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { showCopyToast } from '../core/toast.js';
import { applyRepositoryStatus, repositoryById } from '../repository/edit-right.js';
import { renderRepositoryHeader } from '../repository/repositories.js';
import { renderTree } from '../sidebar/tree.js';
import {
  applyDocumentTabState,
  captureActiveDocumentLocation,
  currentTabStrip,
  updateDocumentHistoryControls,
} from '../tabs/tab-state.js';
import { applyDocumentData, showStartupError } from './display.js';
import { focusActiveDocumentSurface } from './focus.js';
import { resetDocumentWatch, resetStatusPolling } from './freshness.js';

/** What background work remembers of the document it began with. */
export interface DocumentRequest {
  readonly path: string;
  readonly repoId: string;
  readonly navigationRequestId: number;
}

interface LoadOptions {
  readonly hash?: string;
  readonly preserveScroll?: boolean;
  readonly forceReplace?: boolean;
  readonly applySavedMode?: boolean;
  readonly restoreScrollTop?: number | null;
}

export interface DocumentTarget {
  readonly file?: string;
  readonly path?: string;
  readonly repo?: string;
  readonly hash?: string;
}

export function setCurrentFile(path: string): void {
  state.currentFile = path;
}

/** Makes every answer that is still on its way stale. */
export function beginDocumentNavigation(): number {
  state.documentNavigationRequestId += 1;
  return state.documentNavigationRequestId;
}

async function fetchDocumentData(path: string): Promise<DocumentPayload | null> {
  if (!path) return null;
  const requestId = state.documentNavigationRequestId;
  const hadDocument = state.currentDocument !== null;
  const url = apiUrl('/api/document', { file: path, locale: state.locale });
  const answer = await requestJson<DocumentPayload>(url);
  if (answer.ok) return answer.data;
  // A later load has its own answer to show.
  if (requestId !== state.documentNavigationRequestId) return null;
  if (hadDocument) showCopyToast(t('error.openTarget', { message: answer.error }));
  else showStartupError(new Error(answer.error));
  return null;
}

/** The document for a load, or null when it failed or a later load has begun meanwhile. */
async function loadLatestDocument(path: string): Promise<DocumentPayload | null> {
  const requestId = beginDocumentNavigation();
  const documentData = await fetchDocumentData(path);
  const isLatest = requestId === state.documentNavigationRequestId;
  return isLatest && documentData?.repo === state.currentRepo ? documentData : null;
}

export function currentDocumentRequest(): DocumentRequest | null {
  const path = state.currentDocument?.path;
  if (!path) return null;
  const { currentRepo: repoId, documentNavigationRequestId: navigationRequestId } = state;
  return { path, repoId, navigationRequestId };
}

/** Whether the document is still shown for which background work began. */
export function isCurrentDocumentRequest(
  request: DocumentRequest | null,
  answer?: { readonly path: string; readonly repo: string },
): boolean {
  return (
    request !== null &&
    state.currentDocument?.path === request.path &&
    state.currentRepo === request.repoId &&
    state.documentNavigationRequestId === request.navigationRequestId &&
    (!answer || (answer.path === request.path && answer.repo === request.repoId))
  );
}

function applyLoadedDocumentData(
  documentData: DocumentPayload,
  { hash = '', ...options }: LoadOptions = {},
): void {
  const repository = repositoryById(documentData.repo);
  if (repository) {
    renderRepositoryHeader(repository);
    applyRepositoryStatus(repository);
  }
  applyDocumentData(documentData, { ...options, resetSelectionFromHash: true, initialHash: hash });
  renderTree();
  resetStatusPolling();
  resetDocumentWatch();
}

/** Shows a document whose tab is active already. */
export async function loadDocumentLocation(
  path: string,
  options: LoadOptions = {},
): Promise<boolean> {
  const documentData = await loadLatestDocument(path);
  if (documentData) applyLoadedDocumentData(documentData, options);
  return documentData !== null;
}

/** Shows a document where the tabs come to stand on it; they only change once it is there. */
async function loadTabLocation(
  { path, hash, scrollTop }: DocumentLocation,
  tabsAfter: () => TabNavigationResult,
  applySavedMode = false,
): Promise<boolean> {
  const documentData = await loadLatestDocument(path);
  if (!documentData) return false;
  applyDocumentTabState(tabsAfter(), { render: true, persist: true, revealActive: true });
  const restoreScrollTop = activeDocumentLocation(currentTabStrip())?.scrollTop ?? scrollTop;
  applyLoadedDocumentData(documentData, { hash, restoreScrollTop, applySavedMode });
  return true;
}

export async function navigateDocumentLocation(
  { file, path = file ?? '', repo = state.currentRepo, hash = '' }: DocumentTarget,
  {
    behavior = 'current',
    applySavedMode = false,
  }: { readonly behavior?: TabBehavior; readonly applySavedMode?: boolean } = {},
): Promise<boolean> {
  const target = file || path;
  if (!target || repo !== state.currentRepo) return false;
  const location = { path: target, hash };
  const navigate = () => navigateDocumentTab({ ...currentTabStrip(), location, behavior });
  if (behavior === 'background') {
    const result = navigate();
    if (!result.openedTabId) return false;
    applyDocumentTabState(result, { render: true, persist: true });
    return true;
  }
  captureActiveDocumentLocation();
  return loadTabLocation({ ...location, scrollTop: 0 }, navigate, applySavedMode);
}

/** One step back (below 0) or forward in the active tab. */
export async function moveActiveDocumentTabHistory(direction: number): Promise<boolean> {
  captureActiveDocumentLocation();
  const move = () => moveDocumentTabHistory({ ...currentTabStrip(), direction });
  const before = activeDocumentLocation(currentTabStrip());
  const target = move().location;
  if (!target || sameDocumentLocation(before, target)) {
    updateDocumentHistoryControls();
    return false;
  }
  return loadTabLocation(target, move);
}

export function sameDocumentLocation(
  left: DocumentLocation | null,
  right: DocumentLocation | null,
): boolean {
  return (
    left !== null &&
    right !== null &&
    left.path === right.path &&
    left.hash === right.hash &&
    left.scrollTop === right.scrollTop
  );
}

export async function activateDocumentTabAndLoad(targetTabId: string): Promise<boolean> {
  const activate = () => activateDocumentTab({ ...currentTabStrip(), targetTabId });
  const result = activate();
  const target = result.location;
  if (!target) return false;
  const isShown = result.activeTabId === state.activeTabId && target.path === state.currentFile;
  if (!isShown) {
    captureActiveDocumentLocation();
    if (!(await loadTabLocation(target, activate))) return false;
  }
  focusActiveDocumentSurface();
  return true;
}
