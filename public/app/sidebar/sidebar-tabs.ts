import {
  normalizeSidebarTab,
  type SidebarTab,
  sidebarTabFromKey,
} from '../../sidebar-navigation.js';
import { elements, sidebarTabButtons } from '../core/elements.js';
import { state } from '../core/state.js';
import { restoreTreeDirectoryState } from './directory-states.js';
import { renderTree } from './tree.js';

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
}

export function setSidebarTab(value: SidebarTab): void {
  if (value === state.sidebarTab) return;
  state.sidebarTab = value;
  fileTree.scrollTop = 0;
  restoreTreeDirectoryState();
  renderTree();
}

function tabOf(event: Event): SidebarTab | null {
  const button =
    event.target instanceof Element
      ? event.target.closest<HTMLElement>('[data-sidebar-tab]')
      : null;
  return button ? normalizeSidebarTab(button.dataset['sidebarTab']) : null;
}

export function handleSidebarTabClick(event: MouseEvent): void {
  const tab = tabOf(event);
  if (tab) setSidebarTab(tab);
}

export function handleSidebarTabKeydown(event: KeyboardEvent): void {
  const next = sidebarTabFromKey(tabOf(event), event.key);
  if (next === '') return;
  event.preventDefault();
  setSidebarTab(next);
  activeSidebarTabButton()?.focus();
}
