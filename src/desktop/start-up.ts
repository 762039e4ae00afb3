import { BUILD_INFO } from '../build-info.js';
import { textProperty } from '../server/external-command.js';
import { initializeDesktopCommandEnvironment } from './command-environment.js';
import { installMenu } from './commands/menu.js';
import { guardNavigation } from './commands/navigation.js';
import { installDesktopShortcutBridge } from './commands/shortcut-routing.js';
import { readDesktopConfig } from './configuration/config.js';
import { openInitialRepository } from './links/initial-repository.js';
import {
  handleOpenUrl,
  handleSecondInstance,
  loadSharedLinks,
  openPendingRequest,
} from './links/open-request.js';
import { registerDesktopProtocol } from './links/url-schemes.js';
import { noticeGit } from './pages/home-page.js';
import { showWorkbenchAgain } from './repository/workspace.js';
import { installSettingsCenterController } from './settings/settings-and-help.js';
import type { Shell, ShellWindow } from './shell/types.js';
import { quitAfterClosingServer } from './shutdown.js';
import { beginState, liveMainWindow, state } from './state.js';
import { initializeDesktopTelemetry, startDesktopTelemetryRuntime } from './telemetry/startup.js';
import { desktopText } from './texts/current-text.js';
import { errorText } from './texts/error-text.js';
import { configureMacUpdateInstallation } from './updates/mac/updater-cache.js';
import { syncDesktopUpdateStatus } from './updates/update-status.js';
import { confirmWindowsAppLaunch } from './updates/windows/install-confirmation.js';
import { prepareWindowsAppInstall, runWindowsAppInstall } from './updates/windows/install-run.js';
import {
  installWindowsStartMenuShortcut,
  leaveWindowsAppFolder,
  scheduleWindowsUpdateCacheCleanup,
} from './updates/windows/upkeep.js';
import { installUpdateController } from './updates/wiring.js';
import { installAboutPanelOptions } from './window/about-panel.js';
import { createMainWindow } from './window/window.js';

/**
 * Starts the app on the user data that were chosen for it. Runs without a pause until the shell has
 * its listeners: what comes early is not lost.
 */
export function startDesktop(shell: Shell): void {
  beginState(shell);
  state.equipMainWindow = equipMainWindow;
  state.rebuildMenu = installMenu;
  configureMacUpdateInstallation({
    isPackaged: shell.packaged,
    buildInfo: BUILD_INFO,
    mac: shell.mac,
  });
  leaveWindowsAppFolder();
  const installation = prepareWindowsAppInstall();
  if (installation.status !== 'current') {
    runWindowsAppInstall(installation).catch(handleDesktopStartupFailure);
    return;
  }
  if (!shell.lockInstance()) {
    shell.quit();
    return;
  }
  registerDesktopProtocol(shell);
  shell.on('open-url', handleOpenUrl);
  shell.on('second-instance', handleSecondInstance);
  shell.on('all-windows-closed', () => {
    // A quit closes the window too, and has steps left after it.
    if (!shell.mac && !state.isQuitting) shell.quit();
  });
  shell.onQuit(() => {
    void quitAfterClosingServer();
    return state.isEverythingClosed;
  });
  shell.ready().then(runReadySequence).catch(handleDesktopStartupFailure);
}

function equipMainWindow(window: ShellWindow): void {
  installDesktopShortcutBridge(window);
  installSettingsCenterController(window);
  guardNavigation(window);
  window.page.onLoaded(() => void syncDesktopUpdateStatus());
  window.on('focus', () => void noticeGit());
}

async function runReadySequence(): Promise<void> {
  await initializeDesktopCommandEnvironment();
  const userDataDir = state.shell.path('userData');
  state.desktopRepositoryState = await readDesktopConfig({ userDataDir });
  installAboutPanelOptions();
  await initializeDesktopTelemetry();
  installUpdateController();
  installWindowsStartMenuShortcut();
  scheduleWindowsUpdateCacheCleanup();
  state.updateController?.restoreKnownUpdate();
  installMenu();
  createMainWindow();
  // Now, before an update of the program can replace its files.
  loadSharedLinks().catch(() => undefined);
  await confirmWindowsAppLaunch({
    args: state.shell.argv,
    localAppData: process.env['LOCALAPPDATA'] ?? '',
  });
  startDesktopTelemetryRuntime();
  await openInitialRepository();
  state.isDesktopReady = true;
  await openPendingRequest();
  followSystem();
}

/** Updates are looked for when the user comes back, and on macOS the window may have gone meanwhile. */
function followSystem(): void {
  const { shell, updateCheckScheduler } = state;
  updateCheckScheduler?.start();
  shell.on('resume', () => void updateCheckScheduler?.onResume());
  shell.on('activate', () => {
    void updateCheckScheduler?.onActivate();
    if (state.isQuitting) state.nextStart ??= [];
    if (liveMainWindow() || state.isQuitting) return;
    createMainWindow();
    const reopened = state.activeServer ? showWorkbenchAgain() : openInitialRepository();
    reopened.catch((error: unknown) => console.error('Could not open the window again', error));
  });
}

/** Leaves every file as it is: a damaged one may still be rescued. */
export async function handleDesktopStartupFailure(error: unknown): Promise<void> {
  console.error('Corvane desktop startup failed', error);
  const message = errorText(error);
  const isConfigInvalid = textProperty(error, 'code') === 'DESKTOP_CONFIG_INVALID';
  await (isConfigInvalid
    ? state.shell.errorBox(
        desktopText('startup.configInvalidTitle'),
        `${desktopText('startup.configInvalidDetail')}\n\n${message}`,
      )
    : state.shell.errorBox(desktopText('startup.failedTitle'), message));
  state.isQuitting = true;
  state.shell.exit(1);
}
