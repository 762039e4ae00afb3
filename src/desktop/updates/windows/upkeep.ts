import { win32 } from 'node:path';
import type { WindowsShortcut } from '../../shell/types.js';
import { state } from '../../state.js';
import type { LanguageOptions } from '../../texts/language.js';
import { createApplicationTranslator } from '../../texts/translators.js';
import { removeSpareApps } from './app-switch.js';
import { installSystem, type InstallSystem } from './install-system.js';
import { holdsInstallation, removeInstallation } from './install.js';
import {
  isInsideWindowsFolder,
  isPortableWindowsApp,
  isSameWindowsPath,
  type WindowsAppData,
  windowsInstalledAppPaths,
} from './layout.js';
import { cleanupWindowsUpdateCache } from './update-cache.js';

const CLEANUP_DELAY_MS = 10_000;

/** Null for an app that is not installed on Windows. */
function installedAppData(): WindowsAppData | null {
  const { shell } = state;
  const { LOCALAPPDATA: localAppData, APPDATA: roamingAppData } = process.env;
  if (!shell.windows || !shell.packaged || !localAppData) return null;
  return { localAppData, ...(roamingAppData && { roamingAppData }) };
}

/**
 * Windows neither moves nor deletes a folder that a process works in, and whatever this one starts
 * works where it does. So it must not be the app's own folder, which the next update replaces.
 */
export function leaveWindowsAppFolder(): void {
  if (!installedAppData() || isPortableWindowsApp(process.env)) return;
  const appFolder = win32.dirname(process.execPath);
  if (isInsideWindowsFolder(process.cwd(), appFolder)) process.chdir(state.shell.path('appData'));
}

export function windowsStartMenuShortcutOptions(
  executable: string,
  preferences?: unknown,
  options?: LanguageOptions,
): WindowsShortcut {
  const translate = createApplicationTranslator(preferences, options);
  return {
    target: executable,
    description: translate('windows.startMenuShortcutDescription'),
    icon: executable,
    iconIndex: 0,
  };
}

/** Also gives an existing one the current language. Without it the app can still be started. */
export function installWindowsStartMenuShortcut(): void {
  const appData = installedAppData();
  if (!appData) return;
  const { shell, desktopRepositoryState } = state;
  const { preferences } = desktopRepositoryState;
  const options = windowsStartMenuShortcutOptions(process.execPath, preferences, { app: shell });
  try {
    shell.windows?.writeShortcut(windowsInstalledAppPaths(appData).shortcut, options);
  } catch {
    // The next start tries again.
  }
}

/** Removes what the app installed under its earlier names; answers whether there was any. */
export async function cleanupLegacyWindowsInstallationAfterRename(
  appData: WindowsAppData,
  { execPath, system }: { readonly execPath: string; readonly system: InstallSystem },
): Promise<boolean> {
  const { executable, legacyInstallations } = windowsInstalledAppPaths(appData);
  if (!isSameWindowsPath(execPath, executable) || !system.exists(executable)) return false;
  let hasRemoved = false;
  for (const installation of legacyInstallations) {
    if (!holdsInstallation(installation, system)) continue;
    // Its installer may still be ending: the next start tries again.
    hasRemoved = await removeInstallation(installation, system).then(
      () => true,
      () => hasRemoved,
    );
  }
  return hasRemoved;
}

/** Frees what an installation left that was cut short, once the app that runs has proved itself. */
export async function removeSpareAppsOfWindows(
  appData: WindowsAppData,
  { execPath, system }: { readonly execPath: string; readonly system: InstallSystem },
): Promise<void> {
  const installed = windowsInstalledAppPaths(appData);
  if (!isSameWindowsPath(execPath, installed.executable)) return;
  if (!system.exists(installed.untriedStateFile)) await removeSpareApps(installed, system);
}

/** Waits until the start is over: nobody needs the room at once. */
export function scheduleWindowsUpdateCacheCleanup(): void {
  const appData = installedAppData();
  if (!appData) return;
  const { files, version: currentVersion } = state.shell;
  const { localAppData } = appData;
  const timer = setTimeout(() => {
    void cleanupWindowsUpdateCache({ localAppData, currentVersion, files });
    const system = installSystem(files);
    const app = { execPath: process.execPath, system };
    void removeSpareAppsOfWindows(appData, app);
    void cleanupLegacyWindowsInstallationAfterRename(appData, app);
  }, CLEANUP_DELAY_MS);
  timer.unref();
}
