import type { SidebarFavorite } from '../../../../src/types/favorites.js';
import type { FileTreeNode } from '../../../../src/types/file-tree.js';
import type { TreeFocus } from '../../../../src/types/workbench-session.js';
import type { SidebarTab } from '../../../sidebar-navigation.js';
import type { TreeDirectoryStates } from '../../../tree-state.js';
import type { StartValues } from '../start-values.js';
import { readTreeDirectoryStates } from '../stored-directory-states.js';

export interface SidebarState {
  sidebarTab: SidebarTab;
  sidebarFavorites: readonly SidebarFavorite[];
  /** Which folders the user opened and closed, by worktree and view. */
  treeDirectoryStates: TreeDirectoryStates;
  /** Those of the current worktree and view. */
  expandedTreeDirectories: ReadonlySet<string>;
  collapsedTreeDirectories: ReadonlySet<string>;
  /** The part of the repository that the sidebar shows. */
  drawnTree: readonly FileTreeNode[];
  /** The row that last had the focus. */
  lastTreeFocus: TreeFocus | null;
  /** Where the last session left the tree, until the tree is drawn. */
  restoredTreeScrollTop: number | null;
}

export function sidebarState({ session, desktopPreferences }: StartValues): SidebarState {
  return {
    sidebarTab: 'all',
    sidebarFavorites: [],
    treeDirectoryStates: readTreeDirectoryStates({ preferences: desktopPreferences }),
    expandedTreeDirectories: new Set(),
    collapsedTreeDirectories: new Set(),
    drawnTree: [],
    lastTreeFocus: session?.treeFocus ?? null,
    restoredTreeScrollTop: session?.treeScrollTop ?? null,
  };
}
