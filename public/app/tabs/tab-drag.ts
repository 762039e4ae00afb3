import { reorderDocumentTabs } from '../../document-tabs.js';
import { elements } from '../core/elements.js';
import { attachListDrag } from '../core/list-drag.js';
import { closeFileActionMenu } from '../core/menu.js';
import { state } from '../core/state.js';
import { hideUiTooltip } from '../core/tooltips.js';
import { applyDocumentTabState } from './tab-state.js';

/** Lets the tabs be moved along the strip. */
export function attachTabDrag(): void {
  attachListDrag({
    list: elements.documentTabs,
    attribute: 'data-document-tab-id',
    axis: 'x',
    thresholdPx: 6,
    edgePx: 28,
    scrollPx: 18,
    canDrag: (pressed) => !pressed.closest('.document-tab-close'),
    targetAt: (tabs, x) =>
      tabs.find((tab) => {
        const { left, right } = tab.getBoundingClientRect();
        return x >= left && x <= right;
      }),
    onStart: () => {
      hideUiTooltip();
      closeFileActionMenu();
    },
    onDrop: (sourceTabId, targetTabId, placement) => {
      const { documentTabs: tabs, activeTabId } = state;
      const reordered = reorderDocumentTabs({ tabs, sourceTabId, targetTabId, placement });
      applyDocumentTabState({ tabs: reordered, activeTabId }, { render: true, persist: true });
    },
  });
}
