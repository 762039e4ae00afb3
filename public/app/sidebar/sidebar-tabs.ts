import { sidebarControlsForView } from '../../sidebar-navigation.js';
import { elements, sidebarTabButtons } from '../core/elements.js';
import { state } from '../core/state.js';

const { fileTree } = elements;

export function activeSidebarTabButton(): HTMLButtonElement | undefined {
  return sidebarTabButtons.find(({ dataset }) => dataset['sidebarTab'] === state.sidebarTab);
}

export function renderSidebarTabs(): void {
  const active = activeSidebarTabButton();
  for (const button of sidebarTabButtons) {
    const isActive = button === active;
    button.classList.toggle('is-active', isActive);
    button.setAttribute('aria-selected', String(isActive));
    button.tabIndex = isActive ? 0 : -1;
  }
  fileTree.setAttribute('aria-labelledby', active?.id ?? '');
  fileTree.dataset['sidebarTab'] = state.sidebarTab;
  const controls = sidebarControlsForView(state.sidebarTab);
  elements.treeControls.hidden = controls === 'none';
  elements.treeSearchRow.hidden = controls !== 'search-and-filter';
}
