import {
  normalizeSidebarTab,
  type SidebarTab,
  sidebarTabFromKey,
} from '../../sidebar-navigation.js';
import { setSidebarTab } from '../actions/choose-view.js';
import { chooseWorktree } from '../actions/choose-worktree.js';
import { activeSidebarTabButton } from '../sidebar/sidebar-tabs.js';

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

export function handleWorktreeSelection({ target }: MouseEvent): void {
  const option =
    target instanceof Element ? target.closest<HTMLButtonElement>('.worktree-option') : null;
  if (option && !option.disabled) void chooseWorktree(option.dataset['worktreeId'] ?? '');
}
