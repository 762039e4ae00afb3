import { posixNormalize } from '../../../src/content/link-path.js';
import {
  activeDocumentLocation,
  navigateDocumentTab,
  removeDocumentTabPath,
  type TabBehavior,
  type TabNavigationResult,
} from '../../document-tabs.js';
import { hasTreeItem } from '../../file-tree-visibility.js';
import { beginDocumentNavigation, replaceCurrentDocumentUrl } from '../core/current-document.js';
import { elements } from '../core/elements.js';
import { type ApiRefusal, isFileMissing } from '../core/requests.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { showCopyToast } from '../core/toast.js';
import { type EarlyKeys, expectKeys } from '../document/early-keys.js';
import { refreshPictures } from '../document/late-parts.js';
import { showPlace } from '../document/place.js';
import { lineOf } from '../document/source-places.js';
import {
  applyDocumentTabState,
  captureActiveDocumentLocation,
  currentTabStrip,
  isActiveDocumentShown,
} from '../tabs/tab-state.js';
import { loadDocument, type LoadOptions } from './load-document.js';
import { refreshCurrentDocument } from './refresh-document.js';
import { showStartupError } from './show-no-document.js';
import { endTabStep, returnToShownDocument, stepTabs, stepTabsBack } from './step-tabs.js';
import { goOnAtLine } from './writing/scroll-sync.js';

export interface DocumentTarget {
  readonly path: string;
  readonly repo?: string;
  readonly hash?: string;
}

/**
 * How a load ended. Only a file that has gone takes its tabs along: one that could not be read may be
 * there the next time. Null for whoever has asked for another document since, or stays where they write.
 */
type DocumentLoad = 'shown' | 'gone' | 'failed' | null;

function tellMissingTarget(path: string): void {
  showCopyToast(t('error.openTarget', { message: t('document.gone', { path }) }));
}

/** Tells why a document does not come, and closes the tabs of a file that has gone. */
function endFailedLoad(path: string, refusal: ApiRefusal): 'gone' | 'failed' {
  if (!isFileMissing(refusal)) {
    const { status, error: message } = refusal;
    showCopyToast(status === 0 ? message : t('error.openTarget', { message }));
    return 'failed';
  }
  tellMissingTarget(path);
  // What the page shows of the file may be all that is left of it.
  if (path !== state.currentDocument?.path) {
    const remaining = removeDocumentTabPath({ ...currentTabStrip(), filePath: path });
    applyDocumentTabState(remaining, { render: true, persist: true });
  }
  return 'gone';
}

/**
 * Shows the document of the active tab, or in its place why that cannot be; where it has gone, that of the
 * next tab. Answers whether there is any.
 */
export async function showActiveTab(options: LoadOptions = {}): Promise<boolean> {
  const location = activeDocumentLocation(currentTabStrip());
  if (!location) return false;
  const load = await loadDocument(location, options);
  if (load === null || load === 'shown') return true;
  endTabStep();
  if (isFileMissing(load) || isActiveDocumentShown()) {
    const failure = endFailedLoad(location.path, load);
    return failure === 'gone' && !isActiveDocumentShown() ? showActiveTab(options) : true;
  }
  showStartupError(new Error(load.error));
  replaceCurrentDocumentUrl();
  return true;
}

interface NewDocument extends Pick<LoadOptions, 'prepare'> {
  /** What was typed for it before it had a name. */
  readonly keys?: EarlyKeys;
}

/** Goes where the tabs come to stand; where that cannot be, they come back. */
export async function goTo(
  step: () => TabNavigationResult,
  { keys, prepare }: NewDocument = {},
): Promise<DocumentLoad> {
  const { location } = stepTabs(step, keys);
  if (!location) return 'failed';
  const load = await loadDocument(location, { prepare });
  if (load === null || load === 'shown') return load;
  stepTabsBack();
  const failure = endFailedLoad(location.path, load);
  // Asked for twice it would fail again, as all others do while the server is away.
  if (load.status === 0 || state.currentFile === location.path) returnToShownDocument();
  // The document of the active tab may have been on its way, and was given up for this one.
  if (isActiveDocumentShown()) return failure;
  expectKeys();
  await showActiveTab();
  return failure;
}

/** Leads to a heading of the shown document, and Back to where its reader was. */
export function jumpWithinDocument(heading: Element, hash: string): void {
  const { scrollTop } = elements.documentContent;
  captureActiveDocumentLocation();
  showPlace(heading);
  goOnAtLine(lineOf(heading));
  // Who is there already would press Back in vain.
  const isThere = Math.abs(elements.documentContent.scrollTop - scrollTop) < 2;
  if (isThere || !isActiveDocumentShown()) return;
  const location = { path: state.currentFile, hash };
  const tabs = navigateDocumentTab({ ...currentTabStrip(), location });
  applyDocumentTabState(tabs, { persist: true });
}

/** Whoever links to a folder means what introduces it, as code hosts show it. */
function documentMeantBy(path: string): string {
  const introduction = posixNormalize(`${path}/README.md`);
  return hasTreeItem(state.tree, introduction) ? introduction : path;
}

export async function navigateDocumentLocation(
  { path: target, repo = state.currentRepo, hash = '' }: DocumentTarget,
  { behavior = 'current' }: { readonly behavior?: TabBehavior } = {},
): Promise<DocumentLoad> {
  if (!target || repo !== state.currentRepo) return 'failed';
  const path = documentMeantBy(target);
  const location = { path, hash };
  // No tab leads out of the repository, as "../../issues" does.
  if (!navigateDocumentTab({ tabs: [], location }).location) {
    tellMissingTarget(path);
    return 'failed';
  }
  const navigate = () => navigateDocumentTab({ ...currentTabStrip(), location, behavior });
  if (behavior === 'background') {
    const result = navigate();
    if (!result.openedTabId) return 'failed';
    applyDocumentTabState(result, { render: true, persist: true });
    return 'shown';
  }
  // While anything is on its way, another document may come for the words that were typed for it.
  const isThere = state.awaited === null && isActiveDocumentShown() && path === state.currentFile;
  if (behavior === 'current' && !hash && isThere) {
    // The reader stays at the same place.
    beginDocumentNavigation();
    await refreshCurrentDocument().catch(() => undefined);
    refreshPictures(elements.documentContent);
    return 'shown';
  }
  return goTo(navigate);
}
