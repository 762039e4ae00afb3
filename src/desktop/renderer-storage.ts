// What the app keeps for its pages: preferences and favorites.
import { isRecord } from '../../public/settings-preferences.js';
import { sidebarFavoritesForScope } from '../../public/sidebar-favorites.js';
import type { FavoriteChange, SidebarFavorite } from '../types/favorites.js';
import { installAboutPanelOptions } from './about-panel.js';
import { mutateDesktopRepositoryFavorites, saveDesktopPreferences } from './config.js';
import { reloadDesktopHomeForLanguage } from './home-page.js';
import { writeConfig } from './kept-config.js';
import { desktopPreferencesForRenderer } from './localization.js';
import { sendRendererEvent } from './page-events.js';
import type { DesktopPreferences, PreferencePatch } from './preferences.js';
import { desktopPageBackgroundColor } from './start-pages.js';
import { liveMainWindow, state } from './state.js';
import { desktopLanguage } from './text.js';
import { installWindowsStartMenuShortcut } from './updates/windows-upkeep.js';
import { translateDesktopUpdateStatus } from './update-status.js';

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
