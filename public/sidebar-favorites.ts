import type { SidebarFavorite } from '../src/types/favorites.js';
import type { FileTreeNode } from '../src/types/file-tree.js';
import { isRecord } from './settings-preferences.js';

const MAX_FAVORITES_PER_SCOPE = 200;
const MAX_FAVORITE_PATH_LENGTH = 1024;

function safeRelativePath(value: unknown): string {
  const path = typeof value === 'string' ? value.replaceAll('\\', '/').trim() : '';
  const isRefused = path.length > MAX_FAVORITE_PATH_LENGTH || /^[a-z]:|[\0\r\n]/i.test(path);
  const tidy = path.replace(/^\.\//, '').replace(/\/+/g, '/').replace(/\/$/, '');
  const segments = tidy.split('/');
  const leaves = tidy.startsWith('/') || segments.includes('.') || segments.includes('..');
  return isRefused || leaves ? '' : tidy;
}

function normalizeFavorite(value: unknown): SidebarFavorite | null {
  if (!isRecord(value)) return null;
  const path = safeRelativePath(value.path);
  if (value.type === 'directory' && path !== '') return { type: 'directory', path };
  return value.type === 'document' && /\.mdx?$/i.test(path) ? { type: 'document', path } : null;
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

function nodesByFavorite(
  nodes: readonly FileTreeNode[],
  parentPath = '',
  found = new Map<string, FileTreeNode>(),
): ReadonlyMap<string, FileTreeNode> {
  for (const node of nodes) {
    const place = parentPath === '' ? node.name : `${parentPath}/${node.name}`;
    const isFile = node.type === 'file';
    const favorite = normalizeFavorite({
      type: isFile ? 'document' : 'directory',
      path: isFile ? node.path || place : place,
    });
    if (!favorite) continue;
    found.set(keyOf(favorite), node);
    if (!isFile) nodesByFavorite(node.children, favorite.path, found);
  }
  return found;
}

/** The favorites that the tree holds, in the order they were added. */
export function favoriteNodesFromTree(
  nodes: readonly FileTreeNode[],
  favorites: unknown,
): FileTreeNode[] {
  const present = nodesByFavorite(nodes);
  return normalizeSidebarFavorites(favorites).flatMap((favorite): FileTreeNode[] => {
    const node = structuredClone(present.get(keyOf(favorite)));
    if (!node) return [];
    return [node.type === 'directory' ? { ...node, path: favorite.path } : node];
  });
}
