import type { FileTreeNode } from '../../../src/types/file-tree.js';
import { createElement } from '../../create-element.js';
import { filterWorkbenchFileTree } from '../../file-tree-visibility.js';
import { filterFrontmatterTree, filterTextTree } from '../../frontmatter-filters.js';
import {
  shouldShowSparseFavoritesGuidance,
  sidebarEmptyStateKind,
  sidebarTreeForView,
} from '../../sidebar-navigation.js';
import { shouldOpenTreeDirectory } from '../../tree-state.js';
import type { WorkbenchMessageKey } from '../../workbench-locales.js';
import { elements } from '../core/elements.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { hideUiTooltip } from '../core/tooltips.js';
import { gitChangesByPath } from './change-badges.js';
import { drawRows } from './gradual-rows.js';
import { activeSidebarTabButton, renderSidebarTabs } from './sidebar-tabs.js';
import {
  keepRowsInSight,
  restoreTreeFocus,
  restoreTreeScroll,
  treeFocusSnapshot,
} from './tree-focus.js';
import { setTreeDirectoryOpen, treeList } from './tree-rows.js';
import { isTreeTextSearchActive, openFoundDirectories } from './tree-search.js';

const EMPTY_STATES = {
  filtered: ['tree.emptyTitle', 'tree.emptyDetail'],
  favorites: ['favorites.emptyTitle', 'favorites.emptyDetail'],
  sync: ['sync.emptyTitle', 'sync.emptyDetail'],
  all: ['tree.emptyTitle', 'tree.emptyDetail'],
} as const;

/** The part of the repository that the current view shows. */
function visibleTree() {
  const { sidebarTab: view, sidebarFavorites: favorites, gitChanges } = state;
  const changedPaths = view === 'sync' ? gitChanges.map(({ path }) => path) : [];
  openFoundDirectories();
  const visible = filterWorkbenchFileTree(state.tree, {
    // A search also finds what the tree hides.
    mode: isTreeTextSearchActive() ? 'all' : state.fileTreeMode,
    currentFile: state.currentFile,
    searchMatchedPaths: view === 'favorites' ? favorites.map(({ path }) => path) : [],
    gitChangedPaths: changedPaths,
    includePlaceholders: view === 'sync',
  });
  const nodes = sidebarTreeForView(visible, { view, favorites, changedPaths, gitChanges });
  if (view !== 'all') return nodes;
  const { frontmatterFiles, frontmatterFilters, frontmatterAllowedKeys } = state;
  const kept = filterFrontmatterTree(
    nodes,
    frontmatterFiles,
    frontmatterFilters,
    frontmatterAllowedKeys,
  );
  return filterTextTree(kept, frontmatterFiles, state.filter, {
    expandedDirectoryPaths: state.searchExpandedTreeDirectories,
    showDocumentTitles: state.showDocumentTitles,
  });
}

function message(
  className: string,
  titleKey: WorkbenchMessageKey,
  detailKey: WorkbenchMessageKey,
): HTMLElement {
  return createElement('div', className, {}, [
    createElement('strong', '', {}, [t(titleKey)]),
    createElement('span', '', {}, [t(detailKey)]),
  ]);
}

/** Whether few enough files are left to show them all. */
function hasBroadFilter(): boolean {
  const { sidebarTab: view, frontmatterFilters } = state;
  return view === 'sync' || (view === 'all' && frontmatterFilters.length > 0);
}

function isDirectoryOpen(directoryPath: string): boolean {
  return shouldOpenTreeDirectory({
    directoryPath,
    searchActive: isTreeTextSearchActive(),
    hasBroadTreeFilter: hasBroadFilter(),
    searchAutoExpandedDirectories: state.searchAutoExpandedTreeDirectories,
    searchExpandedDirectories: state.searchExpandedTreeDirectories,
    searchCollapsedDirectories: state.searchCollapsedTreeDirectories,
    expandedDirectories: state.expandedTreeDirectories,
    collapsedDirectories: state.collapsedTreeDirectories,
  });
}

/** Files that did not change keep their nodes from one answer of the server to the next. */
function isSameTree(left: readonly FileTreeNode[], right: readonly FileTreeNode[]): boolean {
  return (
    left.length === right.length &&
    left.every((node, index) => {
      const other = right[index];
      if (node.type === 'file' || other?.type !== 'directory') return node === other;
      return node.name === other.name && isSameTree(node.children, other.children);
    })
  );
}

let markedFile = '';

/** Marks the file that was asked for. Only where the tree hides files that are not open it is drawn anew. */
export function markCurrentFile(): void {
  if (markedFile === state.currentFile) return;
  if (!isSameTree(visibleTree(), state.drawnTree)) {
    renderTree();
    return;
  }
  markedFile = state.currentFile;
  for (const row of elements.fileTree.querySelectorAll<HTMLElement>('.tree-file')) {
    const isActive = row.dataset['treePath'] === state.currentFile;
    row.classList.toggle('is-active', isActive);
    row.ariaCurrent = isActive ? 'true' : null;
  }
}

/** Draws the tree anew; the focus and the rows in sight stay where they were, unless another list begins. */
export function renderTree({ fromStart = false } = {}): void {
  hideUiTooltip();
  renderSidebarTabs();
  const { fileTree } = elements;
  const focus = treeFocusSnapshot();
  if (fromStart) fileTree.scrollTop = 0;
  const showRowsAgain = fromStart ? null : keepRowsInSight();
  const { sidebarTab: view, sidebarFavorites } = state;
  const nodes = visibleTree();
  state.drawnTree = nodes;
  markedFile = state.currentFile;

  if (nodes.length === 0) {
    const kind = sidebarEmptyStateKind({
      view,
      search: state.filter,
      frontmatterFilterCount: state.frontmatterFilters.length,
    });
    const [titleKey, detailKey] = EMPTY_STATES[kind];
    fileTree.replaceChildren(message('sidebar-tree-empty', titleKey, detailKey));
    if (focus) activeSidebarTabButton()?.focus({ preventScroll: true });
  } else {
    const drawing = { changes: gitChangesByPath(), isOpen: isDirectoryOpen };
    const hint = message(
      'sidebar-favorites-guidance',
      'favorites.sparseTitle',
      'favorites.sparseDetail',
    );
    hint.setAttribute('role', 'note');
    const needsHint = shouldShowSparseFavoritesGuidance({
      view,
      favoriteCount: sidebarFavorites.length,
    });
    const gradually = isTreeTextSearchActive() || hasBroadFilter();
    drawRows({ gradually }, () => {
      // In one step, so that nothing in between can read a size and lose the scroll position.
      fileTree.replaceChildren(treeList(nodes, '', drawing), ...(needsHint ? [hint] : []));
    });
    showRowsAgain?.();
    restoreTreeFocus(focus);
  }
  restoreTreeScroll();
}

/** A folder that the user opens during a search shows all that it holds. */
export function toggleTreeDirectory(details: HTMLDetailsElement, open: boolean): void {
  if (setTreeDirectoryOpen(details, open) && isTreeTextSearchActive()) renderTree();
}
