// What the app keeps for its pages: preferences and favorites.
import { isRecord } from '../../../public/json-value.js';
import { sidebarFavoritesForScope } from '../../../public/sidebar-favorites.js';
import type { FavoriteChange, SidebarFavorite } from '../../types/favorites.js';
import { reloadDesktopHomeForLanguage } from '../pages/home-page.js';
import { sendRendererEvent } from '../pages/page-events.js';
import { desktopPageBackgroundColor } from '../pages/start-pages.js';
import { liveMainWindow, state } from '../state.js';
import { desktopLanguage } from '../texts/current-text.js';
import { desktopPreferencesForRenderer } from '../texts/language.js';
import { translateDesktopUpdateStatus } from '../updates/update-status.js';
import { installWindowsStartMenuShortcut } from '../updates/windows/upkeep.js';
import { installAboutPanelOptions } from '../window/about-panel.js';
import { mutateDesktopRepositoryFavorites, saveDesktopPreferences } from './config.js';
import { writeConfig } from './kept-config.js';
import type { DesktopPreferences, PreferencePatch } from './preferences.js';

/** The preferences as pages take them. */
export function rendererPreferences(): ReturnType<typeof desktopPreferencesForRenderer> {
  const { shell, desktopRepositoryState } = state;
  return desktopPreferencesForRenderer(desktopRepositoryState.preferences, { app: shell });
}

/** Saves preferences and applies them everywhere; a page that sent them has applied them already. */
export async function saveDesktopPreferenceValues(
  patch: PreferencePatch,
  { notifyRenderer = true }: { readonly notifyRenderer?: boolean } = {},
): Promise<DesktopPreferences> {
  const { shell } = state;
  const previousLanguage = desktopLanguage();
  const { preferences } = await writeConfig((now) =>
    saveDesktopPreferences({ ...now, preferences: patch }),
  );
  state.activeServer?.updateDesktopPreferences(rendererPreferences());
  if (notifyRenderer) await sendRendererEvent('tessen-desktop-preferences', rendererPreferences());
  liveMainWindow()?.set({
    background: desktopPageBackgroundColor(preferences, { systemDark: shell.systemDark() }),
  });
  if (desktopLanguage() !== previousLanguage) {
    translateDesktopUpdateStatus();
    installAboutPanelOptions();
    installWindowsStartMenuShortcut();
    state.rebuildMenu();
    await reloadDesktopHomeForLanguage();
  }
  return preferences;
}

export async function saveDesktopPreferenceValuesFromRenderer(patch: unknown): Promise<object> {
  await saveDesktopPreferenceValues(isRecord(patch) ? patch : {}, { notifyRenderer: false });
  return rendererPreferences();
}

export function repositoryFavoritesForRenderer(repositoryRoot: string): readonly SidebarFavorite[] {
  return sidebarFavoritesForScope(state.desktopRepositoryState.repositoryFavorites, repositoryRoot);
}

export async function mutateRepositoryFavoriteForRenderer(request: {
  readonly repositoryRoot: string;
  readonly operation: FavoriteChange;
}): Promise<readonly SidebarFavorite[]> {
  await writeConfig((now) => mutateDesktopRepositoryFavorites({ ...now, ...request }));
  return repositoryFavoritesForRenderer(request.repositoryRoot);
}
