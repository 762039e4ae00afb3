import type { DocumentPayload } from '../../../src/types/documents.js';
import type { DocumentLocation } from '../../../src/types/workbench-session.js';
import {
  navigateDocumentTab,
  type TabBehavior,
  type TabNavigationResult,
  updateActiveDocumentTabLocation,
} from '../../document-tabs.js';
import { beginDocumentNavigation, documentUrl } from '../core/current-document.js';
import { applyRepositoryStatus, repositoryById } from '../core/edit-right.js';
import { elements } from '../core/elements.js';
import { requestJson } from '../core/requests.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { showCopyToast } from '../core/toast.js';
import { restUntil } from '../document/gradual-layout.js';
import { refreshPictures } from '../document/late-parts.js';
import { renderRepositoryHeader } from '../repository/status.js';
import { markCurrentFile } from '../sidebar/tree.js';
import {
  applyDocumentTabState,
  captureActiveDocumentLocation,
  currentTabStrip,
  isActiveDocumentShown,
} from '../tabs/tab-state.js';
import { resetDocumentWatch, resetStatusPolling } from './follow-document.js';
import { refreshCurrentDocument } from './refresh-document.js';
import { applyDocumentData } from './show-document.js';
import { mayLeaveDocument } from './writing/leave-document.js';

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

async function fetchDocumentData(path: string): Promise<DocumentPayload | null> {
  if (!path) return null;
  const requestId = state.documentNavigationRequestId;
  // A later load has its own answer to show.
  const isLatest = () => requestId === state.documentNavigationRequestId;
  const request = requestJson<DocumentPayload>(documentUrl(path)).catch((error: unknown) => {
    if (isLatest()) showCopyToast(t('error.noServer'));
    throw error;
  });
  const answer = await restUntil(request);
  if (answer.ok) return answer.data;
  if (!isLatest()) return null;
  const isMissing = answer.status === 404;
  if (isMissing) state.goneFile = path;
  const { error: message } = answer;
  showCopyToast(isMissing ? t('document.gone', { path }) : t('error.openTarget', { message }));
  return null;
}

/** The document for a load, or null when it failed or a later load has begun meanwhile. */
async function loadLatestDocument(path: string): Promise<DocumentPayload | null> {
  const requestId = beginDocumentNavigation();
  const isLatest = () => requestId === state.documentNavigationRequestId;
  if (!(await mayLeaveDocument()) || !isLatest()) return null;
  const documentData = await fetchDocumentData(path);
  if (!isLatest() || documentData?.repo !== state.currentRepo) return null;
  // People type on until the other document is there.
  return (await mayLeaveDocument()) && isLatest() ? documentData : null;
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

/** Shows a document where the tabs come to stand on it; they only change once it is there. */
export async function loadTabLocation(
  { path, hash }: Pick<DocumentLocation, 'path' | 'hash'>,
  tabsAfter: () => TabNavigationResult | null,
  applySavedMode = false,
): Promise<boolean> {
  const documentData = await loadLatestDocument(path);
  if (!documentData) return false;
  captureActiveDocumentLocation();
  const tabs = tabsAfter();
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
    refreshPictures(elements.documentContent);
    return true;
  }
  return loadTabLocation(location, navigate, applySavedMode);
}
