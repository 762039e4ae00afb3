import {
  closeDocumentTab,
  type DocumentTab,
  type TabNavigationResult,
  tabTitleFromPath,
} from '../../document-tabs.js';
import { createElement } from '../core/create-element.js';
import { elements } from '../core/elements.js';
import { redrawList } from '../core/redraw-list.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { showNoDocumentSelected } from '../actions/show-document.js';
import { activateDocumentTabAndLoad, loadDocumentLocation } from '../actions/open-document.js';
import { hideUiTooltip, setShortcutTooltip } from '../core/tooltips.js';
import { attachTabDrag } from './tab-drag.js';
import {
  applyDocumentTabState,
  captureActiveDocumentLocation,
  currentTabStrip,
} from './tab-state.js';

const WHEEL_LINE_PX = 16;

const { documentTabs } = elements;

/** A server that cannot be reached leaves the shown document as it is. */
const ignoreFailure = () => undefined;

function tabElement(tab: DocumentTab): HTMLElement {
  const title = tabTitleFromPath(tab.path);
  const titleButton = createElement('button', 'document-tab-title', { type: 'button' }, [title]);
  titleButton.addEventListener('click', () => {
    activateDocumentTabAndLoad(tab.id).catch(ignoreFailure);
  });

  const closeButton = createElement(
    'button',
    'document-tab-close',
    { type: 'button', 'aria-label': t('action.closeNamedTab', { name: title }) },
    ['×'],
  );
  setShortcutTooltip(closeButton, t('action.closeCurrentTab'), 'Command+W');
  closeButton.addEventListener('click', (event) => {
    event.stopPropagation();
    closeTab(tab.id).catch(ignoreFailure);
  });

  const element = createElement(
    'div',
    `document-tab${tab.id === state.activeTabId ? ' is-active' : ''}`,
    { 'data-document-tab-id': tab.id, 'data-document-tab-path': tab.path },
    [titleButton, closeButton],
  );
  attachTabDrag(element, tab.id);
  return element;
}

export function renderDocumentTabs(): void {
  hideUiTooltip();
  redrawList(documentTabs, 'data-document-tab-id', state.documentTabs.map(tabElement));
}

export function revealActiveDocumentTab(): void {
  documentTabs.querySelector('.is-active')?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
}

export async function closeTab(targetTabId: string): Promise<void> {
  await applyDocumentTabClosure(() => closeDocumentTab({ ...currentTabStrip(), targetTabId }));
}

/** Closes tabs; where the shown document goes with them, the tab that is active then is shown. */
export async function applyDocumentTabClosure(close: () => TabNavigationResult): Promise<void> {
  const previousTabId = state.activeTabId;
  captureActiveDocumentLocation();
  const result = close();
  applyDocumentTabState(result, { render: true, persist: true });
  const { location } = result;
  if (!location) {
    showNoDocumentSelected({ pushState: true });
  } else if (state.activeTabId !== previousTabId || location.path !== state.currentFile) {
    const { path, hash, scrollTop: restoreScrollTop } = location;
    await loadDocumentLocation(path, { hash, restoreScrollTop });
  }
}

/** To the previous (-1) or next (1) tab, around the ends. */
export async function switchToAdjacentDocumentTab(direction: -1 | 1): Promise<void> {
  const tabs = state.documentTabs;
  if (tabs.length < 2) return;
  const position = Math.max(
    0,
    tabs.findIndex(({ id }) => id === state.activeTabId),
  );
  const next = tabs.at((position + direction) % tabs.length);
  if (next) await activateDocumentTabAndLoad(next.id);
}

/** A strip that is wider than its place follows any wheel. */
export function handleDocumentTabsWheel(event: WheelEvent): void {
  if (documentTabs.scrollWidth <= documentTabs.clientWidth) return;
  const { deltaX, deltaY, deltaMode } = event;
  const delta = Math.abs(deltaX) > Math.abs(deltaY) ? deltaX : deltaY;
  if (delta === 0) return;
  const unit =
    deltaMode === WheelEvent.DOM_DELTA_LINE
      ? WHEEL_LINE_PX
      : deltaMode === WheelEvent.DOM_DELTA_PAGE
        ? documentTabs.clientWidth
        : 1;
  event.preventDefault();
  documentTabs.scrollLeft += delta * unit;
  hideUiTooltip();
}
