// Who asks for a document means it from the press on: the tabs go there at once, and come back where it
// does not come.
import {
  activateDocumentTab,
  navigateDocumentTab,
  takeTabsBack,
  type TabNavigationResult,
} from '../../document-tabs.js';
import { replaceCurrentDocumentUrl } from '../core/current-document.js';
import { state } from '../core/state.js';
import { updateDocumentFavoriteToggle } from '../document/document-actions.js';
import { type EarlyKeys, expectKeys } from '../document/early-keys.js';
import { markCurrentFile } from '../sidebar/tree.js';
import {
  applyDocumentTabState,
  captureActiveDocumentLocation,
  currentTabStrip,
  isActiveDocumentShown,
} from '../tabs/tab-state.js';

interface Step {
  readonly before: ReturnType<typeof currentTabStrip>;
  readonly after: TabNavigationResult;
}

/** The latest one, until its document is there. */
let openStep: Step | null = null;

function applyStep(tabs: TabNavigationResult): void {
  applyDocumentTabState(tabs, { render: true, persist: true, revealActive: true });
  markCurrentFile();
  updateDocumentFavoriteToggle();
  replaceCurrentDocumentUrl();
}

export function stepTabs(step: () => TabNavigationResult, keys?: EarlyKeys): TabNavigationResult {
  // On the way the page does not show yet where the tabs stand.
  if (!openStep) captureActiveDocumentLocation();
  const before = currentTabStrip();
  const after = step();
  openStep = { before, after };
  applyStep(after);
  expectKeys(keys);
  return after;
}

export function endTabStep(): void {
  openStep = null;
}

export function stepTabsBack(): void {
  if (!openStep) return;
  applyStep(takeTabsBack({ ...currentTabStrip(), ...openStep }));
  openStep = null;
}

/** The shown document stays, also where it was left by several steps. */
export function returnToShownDocument(): void {
  stepTabsBack();
  const path = state.currentDocument?.path;
  if (!path || isActiveDocumentShown()) return;
  const strip = currentTabStrip();
  const tab = strip.tabs.find((candidate) => candidate.path === path);
  applyStep(
    tab
      ? activateDocumentTab({ ...strip, targetTabId: tab.id })
      : navigateDocumentTab({ ...strip, location: { path } }),
  );
}
