import { createElement } from '../../create-element.js';
import { type DocumentTab, tabTitleFromPath } from '../../document-tabs.js';
import { SHORTCUTS } from '../../shortcut-commands.js';
import { elements } from '../core/elements.js';
import { redrawList } from '../core/redraw-list.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { hideUiTooltip, setShortcutTooltip } from '../core/tooltips.js';

const WHEEL_LINE_PX = 16;

const { documentTabs } = elements;

function tabElement(tab: DocumentTab): HTMLElement {
  const title = tabTitleFromPath(tab.path);
  const isActive = tab.id === state.activeTabId;
  const titleButton = createElement(
    'button',
    'document-tab-title',
    { type: 'button', 'aria-current': isActive && 'true' },
    [title],
  );
  const closeButton = createElement(
    'button',
    'document-tab-close',
    { type: 'button', 'aria-label': t('action.closeNamedTab', { name: title }) },
    ['×'],
  );
  setShortcutTooltip(closeButton, t('action.closeCurrentTab'), SHORTCUTS.closeTab.keys);

  const active = isActive ? ' is-active' : '';
  const gone = tab.path === state.goneFile ? ' is-gone' : '';
  return createElement(
    'div',
    `document-tab${active}${gone}`,
    { 'data-document-tab-id': tab.id, 'data-document-tab-path': tab.path },
    [titleButton, closeButton],
  );
}

export function renderDocumentTabs(): void {
  hideUiTooltip();
  redrawList(documentTabs, 'data-document-tab-id', state.documentTabs.map(tabElement));
}

export function revealActiveDocumentTab(): void {
  documentTabs.querySelector('.is-active')?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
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
