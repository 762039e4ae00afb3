import type { SidebarTab } from '../../sidebar-navigation.js';
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import { focusActiveDocumentSurface } from '../document/focus.js';
import { keepPlace } from '../document/place.js';
import {
  drawSidebarCollapsed,
  persistLayout,
  setDocumentOutlineCollapsed,
} from '../frame/layout.js';
import { closeWorktreeSwitcher } from '../repository/worktrees.js';
import { setAgentContextPopoverOpen } from '../sidebar/agent-context.js';
import { hideFrontmatterFilterPopover } from '../sidebar/frontmatter-filters.js';
import { flashActiveSidebarTab } from '../sidebar/sidebar-tabs.js';
import {
  focusTreeItem,
  restoreTreeScroll,
  treeItemByPath,
  visibleTreeItems,
} from '../sidebar/tree-focus.js';
import { setSidebarTab } from './choose-view.js';

export function setSidebarCollapsed(isCollapsed: boolean): void {
  const hadFocus = elements.workspaceSidebar.contains(document.activeElement);
  if (isCollapsed) state.restoredTreeScrollTop ??= elements.fileTree.scrollTop;
  drawSidebarCollapsed(isCollapsed);
  restoreTreeScroll();
  if (isCollapsed) {
    closeWorktreeSwitcher();
    setAgentContextPopoverOpen(false);
    hideFrontmatterFilterPopover();
    if (hadFocus) focusActiveDocumentSurface();
  }
  persistLayout('tessen-sidebar-collapsed', 'sidebarCollapsed', isCollapsed);
}

export function toggleSidebar(): void {
  setSidebarCollapsed(!state.sidebarCollapsed);
}

/** The text gets another margin, and the browser would lose the reader's place with it. */
export function toggleDocumentOutline(): void {
  const showPlaceAgain = keepPlace();
  setDocumentOutlineCollapsed(!state.documentOutlineCollapsed);
  showPlaceAgain();
}

/** The view that a key asks for: its tab flashes, to tell where it is. */
export function showSidebarView(tab: SidebarTab): void {
  if (state.sidebarCollapsed) setSidebarCollapsed(false);
  setSidebarTab(tab);
  flashActiveSidebarTab();
}

/** Puts the keyboard into the tree, on the shown file where it is visible. */
export function focusFileTree(): void {
  if (state.sidebarCollapsed) setSidebarCollapsed(false);
  const item = treeItemByPath(state.currentFile) ?? visibleTreeItems()[0];
  if (item) focusTreeItem(item);
}

export function focusFileSearch(): void {
  if (state.sidebarCollapsed) setSidebarCollapsed(false);
  setSidebarTab('all');
  elements.treeFilter.focus({ preventScroll: true });
  elements.treeFilter.select();
}
