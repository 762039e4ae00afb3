import type { DocumentPayload } from '../../../src/types/documents.js';
import type { DocumentLocation } from '../../../src/types/workbench-session.js';
import {
  activateDocumentTab,
  activeDocumentLocation,
  documentTabHistoryAvailability,
  moveDocumentTabHistory,
  navigateDocumentTab,
  type TabBehavior,
  type TabNavigationResult,
  updateActiveDocumentTabLocation,
} from '../../document-tabs.js';
import { apiUrl, requestJson } from '../core/requests.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { showCopyToast } from '../core/toast.js';
import { applyRepositoryStatus, repositoryById } from '../core/edit-right.js';
import { renderRepositoryHeader } from '../repository/repositories.js';
import { markCurrentFile } from '../sidebar/tree.js';
import {
  applyDocumentTabState,
  captureActiveDocumentLocation,
  currentTabStrip,
  isActiveDocumentShown,
} from '../tabs/tab-state.js';
import { applyDocumentData, showStartupError } from './show-document.js';
import { focusActiveDocumentSurface } from '../document/focus.js';
import {
  refreshCurrentDocument,
  resetDocumentWatch,
  resetStatusPolling,
} from './follow-document.js';

/** What background work remembers of the document it began with. */
interface DocumentRequest {
  readonly path: string;
  readonly repoId: string;
  readonly navigationRequestId: number;
}

interface LoadOptions {
  readonly hash?: string;
  readonly preserveScroll?: boolean;
  readonly forceReplace?: boolean;
  readonly applySavedMode?: boolean;
  readonly restoreScrollTop?: number;
}

export interface DocumentTarget {
  readonly path: string;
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

export function documentUrl(path: string): string {
  return apiUrl('/api/document', { file: path, locale: state.locale });
}

async function fetchDocumentData(path: string): Promise<DocumentPayload | null> {
  if (!path) return null;
  const requestId = state.documentNavigationRequestId;
  const hadDocument = state.currentDocument !== null;
  const answer = await requestJson<DocumentPayload>(documentUrl(path));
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
  // The tab spells the path as the server does, also where a link spelled it otherwise.
  const location = { path: documentData.path };
  applyDocumentTabState(updateActiveDocumentTabLocation({ ...currentTabStrip(), location }));
  applyDocumentData(documentData, { ...options, resetSelectionFromHash: true, initialHash: hash });
  markCurrentFile();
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

/** The document that the page starts with, where its address points or where the reader left it. */
export async function loadFirstDocument(): Promise<void> {
  const { hash } = window.location;
  const left = hash ? null : activeDocumentLocation(currentTabStrip());
  await loadDocumentLocation(state.currentFile, {
    applySavedMode: true,
    hash: left?.hash ?? hash,
    restoreScrollTop: left?.scrollTop ?? 0,
  });
}

/** Shows a document where the tabs come to stand on it; they only change once it is there. */
async function loadTabLocation(
  { path, hash }: Pick<DocumentLocation, 'path' | 'hash'>,
  tabsAfter: () => TabNavigationResult | null,
  applySavedMode = false,
): Promise<boolean> {
  const documentData = await loadLatestDocument(path);
  const tabs = documentData && tabsAfter();
  if (!tabs) return false;
  applyDocumentTabState(tabs, { render: true, persist: true, revealActive: true });
  const restoreScrollTop = tabs.location?.scrollTop ?? 0;
  applyLoadedDocumentData(documentData, { hash, restoreScrollTop, applySavedMode });
  return true;
}

export async function navigateDocumentLocation(
  { path, repo = state.currentRepo, hash = '' }: DocumentTarget,
  {
    behavior = 'current',
    applySavedMode = false,
  }: { readonly behavior?: TabBehavior; readonly applySavedMode?: boolean } = {},
): Promise<boolean> {
  if (!path || repo !== state.currentRepo) return false;
  const location = { path, hash };
  const navigate = () => navigateDocumentTab({ ...currentTabStrip(), location, behavior });
  if (behavior === 'background') {
    const result = navigate();
    if (!result.openedTabId) return false;
    applyDocumentTabState(result, { render: true, persist: true });
    return true;
  }
  if (behavior === 'current' && !hash && isActiveDocumentShown() && path === state.activeTabPath) {
    // The reader is there already, and stays at the same place.
    beginDocumentNavigation();
    await refreshCurrentDocument();
    return true;
  }
  captureActiveDocumentLocation();
  return loadTabLocation(location, navigate, applySavedMode);
}

/** One step back or forward in the active tab. */
export async function moveActiveDocumentTabHistory(direction: -1 | 1): Promise<boolean> {
  captureActiveDocumentLocation();
  const { canGoBack, canGoForward } = documentTabHistoryAvailability(currentTabStrip());
  const move = () => moveDocumentTabHistory({ ...currentTabStrip(), direction });
  const target = move().location;
  if (!target || !(direction < 0 ? canGoBack : canGoForward)) return false;
  return loadTabLocation(target, move);
}

export async function activateDocumentTabAndLoad(targetTabId: string): Promise<boolean> {
  // The tab may be closed while its document is on its way.
  const activate = () =>
    state.documentTabs.some(({ id }) => id === targetTabId)
      ? activateDocumentTab({ ...currentTabStrip(), targetTabId })
      : null;
  const target = activate()?.location;
  if (!target) return false;
  if (targetTabId !== state.activeTabId || !isActiveDocumentShown()) {
    captureActiveDocumentLocation();
    if (!(await loadTabLocation(target, activate))) return false;
  }
  focusActiveDocumentSurface();
  return true;
}
