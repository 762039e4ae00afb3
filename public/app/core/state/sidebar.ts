import type { SidebarFavorite } from '../../../../src/types/favorites.js';
import type { FileTreeNode } from '../../../../src/types/file-tree.js';
import type { FrontmatterFacets, FrontmatterFilter } from '../../../../src/types/frontmatter.js';
import type { TreeFocus } from '../../../../src/types/workbench-session.js';
import type { AgentContextItem } from '../../../agent-context.js';
import type { SidebarTab } from '../../../sidebar-navigation.js';
import type { TreeDirectoryStates } from '../../../tree-state.js';
import type { StartValues } from '../start-values.js';
import { readTreeDirectoryStates } from '../stored-directory-states.js';

export interface SidebarState {
  sidebarTab: SidebarTab;
  sidebarFavorites: readonly SidebarFavorite[];
  /** Whether the desktop app keeps them; else the page does. */
  sidebarFavoritesAvailable: boolean;
  /** Which folders the user opened and closed, by worktree and view. */
  treeDirectoryStates: TreeDirectoryStates;
  /** Those of the current worktree and view. */
  expandedTreeDirectories: ReadonlySet<string>;
  collapsedTreeDirectories: ReadonlySet<string>;
  /** What the search box holds, in lower case. */
  filter: string;
  /** The folders around what a search finds, and those that the user opened or closed during it. */
  searchAutoExpandedTreeDirectories: ReadonlySet<string>;
  searchExpandedTreeDirectories: ReadonlySet<string>;
  searchCollapsedTreeDirectories: ReadonlySet<string>;
  /** Whether the current search was counted. */
  fileSearchTelemetryActive: boolean;
  /** Without them the repository offers no filters. */
  frontmatterAllowedKeys: readonly string[];
  frontmatterFilters: readonly FrontmatterFilter[];
  /** Null until they are wanted, and again after a change. */
  frontmatterFacets: FrontmatterFacets['facets'] | null;
  frontmatterFiles: FrontmatterFacets['files'];
  /** The key whose values the popover shows. */
  frontmatterActiveKey: string;
  frontmatterFacetsLoading: boolean;
  /** Lines gathered for an agent, in the order in which they were first added. */
  agentContextItems: readonly AgentContextItem[];
  activeAgentContextItemId: string;
  /** Which worktree they belong to; empty until they are read. */
  agentContextLoadedScopeKey: string;
  /** The part of the repository that the sidebar shows. */
  drawnTree: readonly FileTreeNode[];
  /** The row that last had the focus. */
  lastTreeFocus: TreeFocus | null;
  /** Where the tree was left, until it is drawn again and to be seen. */
  restoredTreeScrollTop: number | null;
}

export function sidebarState({ session, desktopPreferences }: StartValues): SidebarState {
  return {
    sidebarTab: 'all',
    sidebarFavorites: [],
    sidebarFavoritesAvailable: false,
    treeDirectoryStates: readTreeDirectoryStates(desktopPreferences),
    expandedTreeDirectories: new Set(),
    collapsedTreeDirectories: new Set(),
    filter: '',
    searchAutoExpandedTreeDirectories: new Set(),
    searchExpandedTreeDirectories: new Set(),
    searchCollapsedTreeDirectories: new Set(),
    fileSearchTelemetryActive: false,
    frontmatterAllowedKeys: [],
    frontmatterFilters: [],
    frontmatterFacets: null,
    frontmatterFiles: {},
    frontmatterActiveKey: 'domain',
    frontmatterFacetsLoading: false,
    agentContextItems: [],
    activeAgentContextItemId: '',
    agentContextLoadedScopeKey: '',
    drawnTree: [],
    lastTreeFocus: session?.treeFocus ?? null,
    restoredTreeScrollTop: session?.treeScrollTop ?? null,
  };
}
