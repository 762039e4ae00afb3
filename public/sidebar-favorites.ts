import type {
  FavoriteChange,
  FavoriteOperation,
  SidebarFavorite,
  SidebarFavoriteScopes,
} from '../src/types/favorites.js';
import type { FileTreeNode } from '../src/types/file-tree.js';
import type { KeyPress } from '../src/types/keyboard.js';
import { isMarkdownPath } from './file-address.js';
import { isRecord, pathText, trimmedText } from './json-value.js';
import { isShortcut, SHORTCUTS } from './shortcut-commands.js';
import { treeDirectoryPath } from './tree-state.js';

const MAX_FAVORITE_SCOPES = 50;
const MAX_FAVORITES_PER_SCOPE = 200;
const MAX_FAVORITE_PATH_LENGTH = 1024;

function safeRelativePath(value: unknown): string {
  const path = pathText(value).replaceAll('\\', '/');
  // "Q: notes.md" is a name like any other.
  const isRefused = path.length > MAX_FAVORITE_PATH_LENGTH || /^[a-z]:(?! )|[\0\r\n]/i.test(path);
  const tidy = path.replace(/^\.\//, '').replace(/\/+/g, '/').replace(/\/$/, '');
  const segments = tidy.split('/');
  const leaves = tidy.startsWith('/') || segments.includes('.') || segments.includes('..');
  return isRefused || leaves ? '' : tidy;
}

function normalizeFavorite(value: unknown): SidebarFavorite | null {
  if (!isRecord(value)) return null;
  const path = safeRelativePath(value.path);
  if (value.type === 'directory' && path !== '') return { type: 'directory', path };
  return value.type === 'document' && isMarkdownPath(path) ? { type: 'document', path } : null;
}

function keyOf({ type, path }: SidebarFavorite): string {
  return `${type}:${path}`;
}

export function normalizeSidebarFavorites(value: unknown): SidebarFavorite[] {
  const stored: readonly unknown[] = Array.isArray(value) ? value : [];
  const favorites = new Map<string, SidebarFavorite>();
  for (const item of stored) {
    const favorite = normalizeFavorite(item);
    if (favorite && !favorites.has(keyOf(favorite))) favorites.set(keyOf(favorite), favorite);
    if (favorites.size === MAX_FAVORITES_PER_SCOPE) break;
  }
  return [...favorites.values()];
}

export function normalizeSidebarFavoriteScopes(value: unknown): SidebarFavoriteScopes {
  const stored = isRecord(value) ? Object.entries(value).slice(0, MAX_FAVORITE_SCOPES) : [];
  const scopes = stored
    .filter(([scope]) => scope.trim() !== '')
    .map(([scope, favorites]) => [scope, normalizeSidebarFavorites(favorites)] as const);
  return Object.fromEntries(scopes.filter(([, favorites]) => favorites.length > 0));
}

export function sidebarFavoritesForScope(
  value: unknown,
  scope: string,
): readonly SidebarFavorite[] {
  const scopes = normalizeSidebarFavoriteScopes(value);
  return Object.hasOwn(scopes, scope) ? (scopes[scope] ?? []) : [];
}

export function isSidebarFavoriteEntry(favorites: unknown, entry: SidebarFavorite): boolean {
  const favorite = normalizeFavorite(entry);
  if (!favorite) return false;
  return normalizeSidebarFavorites(favorites).some((other) => keyOf(other) === keyOf(favorite));
}

function changedFavorites(
  favorites: readonly SidebarFavorite[],
  change: FavoriteChange,
): readonly SidebarFavorite[] {
  const without = (entries: readonly SidebarFavorite[]) => {
    const removed = new Set(normalizeSidebarFavorites(entries).map(keyOf));
    return favorites.filter((favorite) => !removed.has(keyOf(favorite)));
  };
  switch (change.action) {
    case 'add':
      return normalizeSidebarFavorites([...favorites, change]);
    case 'remove':
      return without([change]);
    case 'remove-many':
      return without(change.entries);
    case 'replace': {
      const from = normalizeFavorite(change);
      const to = normalizeFavorite({ type: change.type, path: change.toPath });
      if (!from || !to) return favorites;
      return normalizeSidebarFavorites(
        favorites.map((favorite) => (keyOf(favorite) === keyOf(from) ? to : favorite)),
      );
    }
    default:
      return favorites;
  }
}

export interface FavoriteOperationResult {
  readonly scopes: SidebarFavoriteScopes;
  /** Those of the operation's scope. */
  readonly favorites: readonly SidebarFavorite[];
  readonly changed: boolean;
}

/** A change that is invalid, or that the limits forbid, leaves everything as it was. */
export function applySidebarFavoriteOperation(
  value: unknown,
  operation: FavoriteOperation,
): FavoriteOperationResult {
  const { scope } = operation;
  const scopes = normalizeSidebarFavoriteScopes(value);
  const before = sidebarFavoritesForScope(scopes, scope);
  const hasPlace = before.length > 0 || Object.keys(scopes).length < MAX_FAVORITE_SCOPES;
  const isValid = trimmedText(scope) !== '' && hasPlace;
  const after = isValid ? changedFavorites(before, operation) : before;
  const changed = after.map(keyOf).join('\n') !== before.map(keyOf).join('\n');
  if (!changed) return { scopes, favorites: before, changed };
  return {
    scopes: normalizeSidebarFavoriteScopes({ ...scopes, [scope]: after }),
    favorites: after,
    changed,
  };
}

interface MovedFavorite {
  readonly scope: string;
  readonly type: SidebarFavorite['type'];
  readonly fromPath: string;
  readonly toPath: string;
}

/** Keeps a favorite whose document or folder got another path. */
export function replaceSidebarFavoritePath(
  value: unknown,
  { scope, type, fromPath, toPath }: MovedFavorite,
): SidebarFavoriteScopes {
  const operation = { scope, action: 'replace', type, path: fromPath, toPath } as const;
  return applySidebarFavoriteOperation(value, operation).scopes;
}

/** The nodes that the favorites name, by the favorites' keys. */
function favoriteNodes(
  nodes: readonly FileTreeNode[],
  favorites: readonly SidebarFavorite[],
): ReadonlyMap<string, FileTreeNode> {
  const found = new Map<string, FileTreeNode>();
  const names = new Set(favorites.map(({ path }) => path.split('/').at(-1)?.trim()));
  const visit = (siblings: readonly FileTreeNode[], parentPath: string) => {
    for (const node of siblings.filter(isRecord)) {
      const isFile = node.type === 'file';
      // Trees are large, favorites few.
      if (isFile && !names.has(node.name.trim())) continue;
      const place = treeDirectoryPath(parentPath, node.name);
      const favorite = normalizeFavorite({
        type: isFile ? 'document' : 'directory',
        path: isFile ? node.path || place : place,
      });
      if (!favorite) continue;
      found.set(keyOf(favorite), node);
      if (!isFile) visit(node.children, favorite.path);
    }
  };
  if (names.size > 0) visit(nodes, '');
  return found;
}

/** The favorites that the tree holds, in the order they were added. */
export function favoriteNodesFromTree(
  nodes: readonly FileTreeNode[],
  favorites: unknown,
): FileTreeNode[] {
  const wanted = normalizeSidebarFavorites(favorites);
  const present = favoriteNodes(nodes, wanted);
  return wanted.flatMap((favorite): FileTreeNode[] => {
    const node = structuredClone(present.get(keyOf(favorite)));
    if (!node) return [];
    return [node.type === 'directory' ? { ...node, path: favorite.path } : node];
  });
}

/** The favorites whose document or folder the tree no longer holds. */
export function missingSidebarFavoritesFromTree(
  nodes: readonly FileTreeNode[],
  favorites: unknown,
): readonly SidebarFavorite[] {
  const wanted = normalizeSidebarFavorites(favorites);
  const present = favoriteNodes(nodes, wanted);
  return wanted.filter((favorite) => !present.has(keyOf(favorite)));
}

interface FavoriteStateCallbacks<Outcome> {
  readonly isActive: (favorite: SidebarFavorite) => boolean;
  readonly setActive: (
    favorite: SidebarFavorite & { readonly active: boolean },
  ) => Outcome | Promise<Outcome>;
}

/** Toggles wait for each other, so that two quick ones add a favorite and take it away again. */
export function createSidebarFavoriteToggleQueue<Outcome>({
  isActive,
  setActive,
}: FavoriteStateCallbacks<Outcome>): (favorite: SidebarFavorite) => Promise<Outcome> {
  if (typeof isActive !== 'function' || typeof setActive !== 'function') {
    throw new TypeError('Favorite toggle queue requires state callbacks');
  }
  let settled: Promise<unknown> = Promise.resolve();
  return (favorite) => {
    const toggled = settled.then(() => setActive({ ...favorite, active: !isActive(favorite) }));
    settled = toggled.catch(() => undefined);
    return toggled;
  };
}

export function isToggleFavoriteShortcut(event: KeyPress): boolean {
  return isShortcut(event, SHORTCUTS.toggleFavorite);
}
