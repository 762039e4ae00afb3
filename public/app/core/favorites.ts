// The favorites of the current worktree. The desktop app keeps them where there is one, else the page.
import type {
  FavoriteChange,
  FavoritesPayload,
  SidebarFavorite,
} from '../../../src/types/favorites.js';
import {
  applySidebarFavoriteOperation,
  isSidebarFavoriteEntry,
  normalizeSidebarFavorites,
  sidebarFavoritesForScope,
} from '../../sidebar-favorites.js';
import { storeLocally } from './preferences.js';
import { apiUrl, noAnswer, postJson, requestJson } from './requests.js';
import { t } from './start-values.js';
import { state } from './state.js';
import { readStoredJson } from './stored-sessions.js';

const STORAGE_KEY = 'tessen-sidebar-favorites';

function localScope(): string {
  return state.currentWorktreeId || state.currentRepo || 'default';
}

/** Decides for the life of the page who keeps the favorites. Never fails. */
export async function readSidebarFavorites(): Promise<void> {
  const answer = await requestJson<FavoritesPayload>(apiUrl('/api/favorites'), {
    cache: 'no-store',
  }).catch(() => null);
  state.sidebarFavoritesAvailable = answer?.ok === true && answer.data.available;
  state.sidebarFavorites =
    answer?.ok && answer.data.available
      ? normalizeSidebarFavorites(answer.data.favorites)
      : sidebarFavoritesForScope(readStoredJson(STORAGE_KEY), localScope());
}

export function isFavoriteItem(type: SidebarFavorite['type'], path: string): boolean {
  return isSidebarFavoriteEntry(state.sidebarFavorites, { type, path });
}

/** Rejects with a sentence for the user when the change was refused. */
export async function changeSidebarFavorites(change: FavoriteChange): Promise<void> {
  if (state.sidebarFavoritesAvailable) {
    const answer = await postJson<FavoritesPayload>(apiUrl('/api/favorites'), change, {
      fallbackError: t('error.favoriteSave'),
    }).catch(noAnswer(t('error.noServer')));
    if (!answer.ok) throw new Error(answer.error);
    state.sidebarFavorites = normalizeSidebarFavorites(answer.data.favorites);
    return;
  }
  const operation = { ...change, scope: localScope() };
  const { scopes, favorites } = applySidebarFavoriteOperation(
    readStoredJson(STORAGE_KEY),
    operation,
  );
  storeLocally(STORAGE_KEY, JSON.stringify(scopes));
  state.sidebarFavorites = favorites;
}
