import type { SidebarFavorite } from '../src/types/favorites.js';
import type { FileTreeNode, TreeDirectory, TreeFile } from '../src/types/file-tree.js';
import type { RepositoryChange } from '../src/types/git.js';
import type { KeyPress } from '../src/types/keyboard.js';
import { startsWithDrive } from './json-value.js';
import { shortcutActionFromKey } from './shortcut-commands.js';
import { favoriteNodesFromTree } from './sidebar-favorites.js';

export const SIDEBAR_TABS = Object.freeze(['all', 'favorites', 'sync'] as const);

export type SidebarTab = (typeof SIDEBAR_TABS)[number];

export const SPARSE_FAVORITES_LIMIT = 2;

export function normalizeSidebarTab(value: unknown): SidebarTab {
  return SIDEBAR_TABS.find((tab) => tab === value) ?? 'all';
}

/** The tab that a key press on the focused tab strip selects; empty when it selects none. */
export function sidebarTabFromKey(currentTab: unknown, key: string): SidebarTab | '' {
  const position = SIDEBAR_TABS.indexOf(normalizeSidebarTab(currentTab));
  switch (key) {
    case 'Home':
      return SIDEBAR_TABS[0];
    case 'End':
      return SIDEBAR_TABS.at(-1) ?? '';
    case 'ArrowLeft':
      return SIDEBAR_TABS.at(position - 1) ?? '';
    case 'ArrowRight':
      return SIDEBAR_TABS[(position + 1) % SIDEBAR_TABS.length] ?? '';
    default:
      return '';
  }
}

export function sidebarTabFromShortcut(event: KeyPress): SidebarTab | '' {
  const action = shortcutActionFromKey(event);
  return action?.command === 'switch-sidebar-tab' ? action.tab : '';
}

export function sidebarControlsForView(view: unknown): 'search-and-filter' | 'sync' | 'none' {
  switch (normalizeSidebarTab(view)) {
    case 'all':
      return 'search-and-filter';
    case 'favorites':
      return 'none';
    case 'sync':
      return 'sync';
  }
}

export function sidebarEmptyStateKind({
  view,
  search = '',
  frontmatterFilterCount = 0,
}: {
  readonly view?: unknown;
  readonly search?: string;
  readonly frontmatterFilterCount?: number;
}): SidebarTab | 'filtered' {
  const tab = normalizeSidebarTab(view);
  const isFiltered = search.trim() !== '' || frontmatterFilterCount > 0;
  return tab === 'all' && isFiltered ? 'filtered' : tab;
}

export function shouldShowSparseFavoritesGuidance({
  view,
  favoriteCount = 0,
}: {
  readonly view?: unknown;
  readonly favoriteCount?: number;
}): boolean {
  const isSparse = favoriteCount >= 1 && favoriteCount <= SPARSE_FAVORITES_LIMIT;
  return view === 'favorites' && Number.isInteger(favoriteCount) && isSparse;
}

type ChangedPath = string | { readonly path: string; readonly status?: string };

interface SidebarTreeSources {
  readonly view?: unknown;
  readonly favorites?: readonly SidebarFavorite[];
  readonly changedPaths?: Iterable<ChangedPath>;
  readonly gitChanges?: readonly RepositoryChange[];
}

export function sidebarTreeForView(
  nodes: readonly FileTreeNode[],
  { view, favorites = [], changedPaths = [], gitChanges = [] }: SidebarTreeSources = {},
): readonly FileTreeNode[] {
  switch (normalizeSidebarTab(view)) {
    case 'all':
      return nodes;
    case 'favorites':
      return favoriteNodesFromTree(nodes, favorites);
    case 'sync': {
      const statuses = changeStatuses([...changedPaths, ...gitChanges]);
      return syncTree(nodes, statuses, missingFiles(nodes, statuses));
    }
  }
}

function normalizeRelativePath(value: string): string {
  const path = value
    .replaceAll('\\', '/')
    .replace(/^\.\/+/, '')
    .replace(/\/+/g, '/');
  const segments = path.split('/');
  const isUnsafe = segments.some((segment) => ['', '.', '..'].includes(segment));
  return isUnsafe || startsWithDrive(path) ? '' : path;
}

function changeStatuses(changes: readonly ChangedPath[]): ReadonlyMap<string, string> {
  const statuses = new Map<string, string>();
  for (const change of changes) {
    const { path, status = '' } = typeof change === 'string' ? { path: change } : change;
    const normalized = normalizeRelativePath(path);
    if (normalized !== '') statuses.set(normalized, status);
  }
  return statuses;
}

/** Deleted files, in the folders that held them. */
interface MissingFiles {
  readonly files: TreeFile[];
  readonly folders: Map<string, MissingFiles>;
}

function filePaths(nodes: readonly FileTreeNode[]): string[] {
  return nodes.flatMap((node) =>
    node.type === 'file' ? normalizeRelativePath(node.path) : filePaths(node.children),
  );
}

function missingFiles(
  nodes: readonly FileTreeNode[],
  statuses: ReadonlyMap<string, string>,
): MissingFiles {
  const present = new Set(filePaths(nodes));
  const root: MissingFiles = { files: [], folders: new Map() };
  for (const [path, status] of statuses) {
    if (present.has(path) || (status !== '' && status !== 'deleted')) continue;
    const folderNames = path.split('/');
    const name = folderNames.pop() ?? '';
    let folder = root;
    for (const folderName of folderNames) {
      const next = folder.folders.get(folderName) ?? { files: [], folders: new Map() };
      folder.folders.set(folderName, next);
      folder = next;
    }
    folder.files.push({ type: 'file', name, path, kind: 'readonly', missing: true });
  }
  return root;
}

const NAME_ORDER = new Intl.Collator('zh-Hans-CN');

/** Files before folders; among folders, names like "_assets" last. */
export function compareTreeNodes(left: FileTreeNode, right: FileTreeNode): number {
  const rank = ({ type, name }: FileTreeNode) =>
    type === 'file' ? 0 : name.startsWith('_') ? 2 : 1;
  return rank(left) - rank(right) || NAME_ORDER.compare(left.name, right.name);
}

/** Puts each added node before the first sibling that sorts after it. */
function insertNodes(
  siblings: readonly FileTreeNode[],
  added: readonly FileTreeNode[],
): FileTreeNode[] {
  const waiting = [...added].sort(compareTreeNodes);
  const merged = siblings.flatMap((sibling) => {
    const later = waiting.findIndex((node) => compareTreeNodes(sibling, node) <= 0);
    return [...waiting.splice(0, later < 0 ? waiting.length : later), sibling];
  });
  return [...merged, ...waiting];
}

/** The changed files with their folders, and the deleted ones where they were. */
function syncTree(
  siblings: readonly FileTreeNode[],
  statuses: ReadonlyMap<string, string>,
  missing: MissingFiles = { files: [], folders: new Map() },
): FileTreeNode[] {
  const goneFolders = new Map(missing.folders);
  const kept = siblings.flatMap((node): FileTreeNode[] => {
    if (node.type === 'file') return statuses.has(normalizeRelativePath(node.path)) ? [node] : [];
    const children = syncTree(node.children, statuses, goneFolders.get(node.name));
    goneFolders.delete(node.name);
    return children.length > 0 ? [{ ...node, children }] : [];
  });
  const added = Array.from(goneFolders, ([name, folder]): TreeDirectory => ({
    type: 'directory',
    name,
    children: syncTree([], statuses, folder),
  }));
  return insertNodes(kept, [...missing.files, ...added]);
}
