import type { DocumentPayload } from '../../../src/types/documents.js';
import type { DocumentLocation } from '../../../src/types/workbench-session.js';
import {
  activeDocumentLocation,
  navigateDocumentTab,
  removeDocumentTabPath,
  type TabBehavior,
  type TabNavigationResult,
  updateActiveDocumentTabLocation,
} from '../../document-tabs.js';
import {
  beginDocumentNavigation,
  documentUrl,
  replaceCurrentDocumentUrl,
} from '../core/current-document.js';
import { applyRepositoryStatus, repositoryById } from '../core/edit-right.js';
import { elements } from '../core/elements.js';
import {
  type ApiAnswer,
  type ApiRefusal,
  isFileMissing,
  noAnswer,
  requestJson,
} from '../core/requests.js';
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
import { showStartupError } from './show-no-document.js';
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

/**
 * How a load ended. Only a file that has gone takes its tabs along: one that could not be read may be
 * there the next time. Whoever began a later load, or stays with what they write, sees that.
 */
type DocumentLoad = 'shown' | 'gone' | 'failed' | 'overtaken';

/** Null when the load was overtaken. */
async function requestLatestDocument(path: string): Promise<ApiAnswer<DocumentPayload> | null> {
  const askedAt = performance.now();
  const requestId = beginDocumentNavigation();
  const isLatest = () => requestId === state.documentNavigationRequestId;
  if (!(await mayLeaveDocument(askedAt)) || !isLatest()) return null;
  const request = requestJson<DocumentPayload>(documentUrl(path));
  const answer = await restUntil(request.catch(noAnswer(t('error.noServer'))));
  if (!answer.ok) return isLatest() ? answer : null;
  if (!isLatest() || answer.data.repo !== state.currentRepo) return null;
  // People type on until the other document is there.
  return (await mayLeaveDocument(askedAt)) && isLatest() ? answer : null;
}

/** Tells why a document does not come, and closes the tabs of a file that has gone. */
function endFailedLoad(path: string, refusal: ApiRefusal): DocumentLoad {
  if (!isFileMissing(refusal)) {
    const { status, error: message } = refusal;
    showCopyToast(status === 0 ? message : t('error.openTarget', { message }));
    return 'failed';
  }
  showCopyToast(t('document.gone', { path }));
  // What the page shows of the file may be all that is left of it.
  if (path !== state.currentDocument?.path) {
    const remaining = removeDocumentTabPath({ ...currentTabStrip(), filePath: path });
    applyDocumentTabState(remaining, { render: true, persist: true });
  }
  return 'gone';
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

/** Shows a document whose tab is active already, or in its place why that cannot be. */
async function loadDocumentLocation(
  path: string,
  options: LoadOptions = {},
): Promise<DocumentLoad> {
  const answer = await requestLatestDocument(path);
  if (!answer) return 'overtaken';
  if (answer.ok) {
    applyLoadedDocumentData(answer.data, options);
    return 'shown';
  }
  if (isFileMissing(answer) || isActiveDocumentShown()) return endFailedLoad(path, answer);
  showStartupError(new Error(answer.error));
  replaceCurrentDocumentUrl();
  return 'failed';
}

/** Shows the document of the active tab, else of the next one there is; answers whether there is any. */
export async function showActiveTab(options: LoadOptions = {}): Promise<boolean> {
  const location = activeDocumentLocation(currentTabStrip());
  if (!location) return false;
  const { path, hash, scrollTop: restoreScrollTop } = location;
  const load = await loadDocumentLocation(path, { hash, restoreScrollTop, ...options });
  return load === 'gone' && !isActiveDocumentShown() ? showActiveTab(options) : true;
}

/** Shows a document where the tabs come to stand on it; they only change once it is there. */
export async function loadTabLocation(
  { path, hash }: Pick<DocumentLocation, 'path' | 'hash'>,
  tabsAfter: () => TabNavigationResult | null,
  applySavedMode = false,
): Promise<DocumentLoad> {
  const answer = await requestLatestDocument(path);
  if (!answer) return 'overtaken';
  if (!answer.ok) {
    const load = endFailedLoad(path, answer);
    // The document of the active tab may have been on its way, and was given up for this one.
    if (!isActiveDocumentShown()) await showActiveTab();
    return load;
  }
  captureActiveDocumentLocation();
  const tabs = tabsAfter();
  if (!tabs) return 'overtaken';
  applyDocumentTabState(tabs, { render: true, persist: true, revealActive: true });
  const restoreScrollTop = tabs.location?.scrollTop ?? 0;
  applyLoadedDocumentData(answer.data, { hash, restoreScrollTop, applySavedMode });
  return 'shown';
}

export async function navigateDocumentLocation(
  { path, repo = state.currentRepo, hash = '' }: DocumentTarget,
  {
    behavior = 'current',
    applySavedMode = false,
  }: { readonly behavior?: TabBehavior; readonly applySavedMode?: boolean } = {},
): Promise<DocumentLoad> {
  if (!path || repo !== state.currentRepo) return 'failed';
  const location = { path, hash };
  const navigate = () => navigateDocumentTab({ ...currentTabStrip(), location, behavior });
  if (behavior === 'background') {
    const result = navigate();
    if (!result.openedTabId) return 'failed';
    applyDocumentTabState(result, { render: true, persist: true });
    return 'shown';
  }
  if (behavior === 'current' && !hash && isActiveDocumentShown() && path === state.activeTabPath) {
    // The reader is there already, and stays at the same place.
    beginDocumentNavigation();
    await refreshCurrentDocument().catch(() => undefined);
    refreshPictures(elements.documentContent);
    return 'shown';
  }
  return loadTabLocation(location, navigate, applySavedMode);
}
