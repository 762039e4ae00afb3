import type { FavoriteChange, SidebarFavorite } from '../../../src/types/favorites.js';
import type { FileTreeNode } from '../../../src/types/file-tree.js';
import { isMarkdownPath } from '../../file-address.js';
import {
  createSidebarFavoriteToggleQueue,
  missingSidebarFavoritesFromTree,
} from '../../sidebar-favorites.js';
import { changeSidebarFavorites, isFavoriteItem, readSidebarFavorites } from '../core/favorites.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { showCopyToast } from '../core/toast.js';
import { updateDocumentFavoriteToggle } from '../document/document-actions.js';
import { renderTree } from '../sidebar/tree.js';

interface SeenFavorites {
  readonly branch: string;
  readonly favorites: readonly SidebarFavorite[];
  /** Those of them that the last tree did not hold. */
  readonly missing: readonly SidebarFavorite[];
}

/** Those that a tree of this branch held, since the page was opened. */
let seenFavorites: SeenFavorites = { branch: '', favorites: [], missing: [] };

export async function loadSidebarFavorites(): Promise<void> {
  await readSidebarFavorites();
  updateDocumentFavoriteToggle();
}

/** Answers whether the favorite is now as wanted; the user is told either way. */
async function setSidebarFavorite({
  type,
  path,
  active,
}: SidebarFavorite & { readonly active: boolean }): Promise<boolean> {
  try {
    await changeSidebarFavorites({ action: active ? 'add' : 'remove', type, path });
    // A full list takes nothing more, without saying so.
    if (isFavoriteItem(type, path) !== active) throw new Error(t('error.favoriteSave'));
  } catch (error) {
    showCopyToast((error instanceof Error && error.message) || t('error.favoriteSave'));
    return false;
  }
  updateDocumentFavoriteToggle();
  if (state.sidebarTab === 'favorites') renderTree();
  showCopyToast(t(active ? 'toast.favoriteAdded' : 'toast.favoriteRemoved'));
  return true;
}

export const toggleFavoriteItem = createSidebarFavoriteToggleQueue({
  isActive: ({ type, path }) => isFavoriteItem(type, path),
  setActive: setSidebarFavorite,
});

export async function toggleCurrentDocumentFavorite(): Promise<void> {
  const { currentFile: path } = state;
  if (isMarkdownPath(path)) await toggleFavoriteItem({ type: 'document', path });
}

/** What follows a file operation: it has succeeded, whatever becomes of the favorite. */
async function changeQuietly(change: FavoriteChange): Promise<boolean> {
  return changeSidebarFavorites(change).then(
    () => true,
    () => false,
  );
}

export async function replaceFavoriteDocumentPath(path: string, toPath: string): Promise<void> {
  if (!isFavoriteItem('document', path)) return;
  await changeQuietly({ action: 'replace', type: 'document', path, toPath });
}

export async function removeFavoritePath(
  type: SidebarFavorite['type'],
  path: string,
): Promise<void> {
  if (isFavoriteItem(type, path)) await changeQuietly({ action: 'remove', type, path });
}

function holds(favorites: readonly SidebarFavorite[], { type, path }: SidebarFavorite): boolean {
  return favorites.some((favorite) => favorite.type === type && favorite.path === path);
}

/**
 * Forgets favorites whose files were deleted while the page was open. Those that it has not seen on
 * this branch belong to another one, and the view leaves them out anyway. A checkout takes the files
 * away before it names the new branch: so a file has to be missing twice.
 */
export async function pruneMissingSidebarFavorites(
  tree: readonly FileTreeNode[],
  branch: string,
): Promise<boolean> {
  const { sidebarFavorites: favorites } = state;
  // Without a branch every commit looks like the one before.
  if (branch === '') return false;
  const absent = missingSidebarFavoritesFromTree(tree, favorites);
  const seen = seenFavorites.branch === branch ? seenFavorites.favorites : [];
  const missing = absent.filter((favorite) => holds(seen, favorite));
  const present = favorites.filter((favorite) => !absent.includes(favorite));
  const entries = missing.filter((favorite) => holds(seenFavorites.missing, favorite));
  seenFavorites = { branch, favorites: [...present, ...missing], missing };
  if (entries.length === 0 || !(await changeQuietly({ action: 'remove-many', entries }))) {
    return false;
  }
  updateDocumentFavoriteToggle();
  return true;
}
