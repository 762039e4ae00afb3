import type { SidebarTab } from '../../sidebar-navigation.js';
import { elements } from '../core/elements.js';
import { focusedElement } from '../core/focus.js';
import { closeFileActionMenu } from '../core/menu.js';
import { state } from '../core/state.js';
import { renderGitChangeToolbar } from '../git/change-toolbar.js';
import { restoreTreeDirectoryState } from '../sidebar/directory-states.js';
import {
  renderActiveFrontmatterFilters,
  renderFrontmatterFilterAvailability,
} from '../sidebar/frontmatter-filters.js';
import { activeSidebarTabButton } from '../sidebar/sidebar-tabs.js';
import { renderTree } from '../sidebar/tree.js';

export function setSidebarTab(value: SidebarTab): void {
  if (value === state.sidebarTab) return;
  // It may be about a row that goes.
  closeFileActionMenu();
  const hadKeys = elements.treeControls.contains(focusedElement());
  state.sidebarTab = value;
  restoreTreeDirectoryState();
  renderFrontmatterFilterAvailability();
  renderActiveFrontmatterFilters();
  renderGitChangeToolbar();
  renderTree({ fromStart: true });
  // The search or a button above the tree may have gone with its view.
  if (hadKeys && !focusedElement()) activeSidebarTabButton()?.focus({ preventScroll: true });
}
