import { sidebarControlsForView } from '../../sidebar-navigation.js';
import { elements, sidebarTabButtons } from '../core/elements.js';
import { state } from '../core/state.js';

const FLASH_MS = 420;

const { fileTree } = elements;

let flashTimer: number | undefined;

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

export function flashActiveSidebarTab(): void {
  const endFlash = () => {
    for (const button of sidebarTabButtons) button.classList.remove('has-shortcut-feedback');
  };
  clearTimeout(flashTimer);
  endFlash();
  const button = activeSidebarTabButton();
  // Measured without the class, the tab flashes anew when its key is pressed again.
  button?.getBoundingClientRect();
  button?.classList.add('has-shortcut-feedback');
  flashTimer = window.setTimeout(endFlash, FLASH_MS);
}
