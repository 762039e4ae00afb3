import { homedir } from 'node:os';
import { BUILD_INFO } from '../../build-info.js';
import { saveDesktopDevelopmentHandoff } from '../configuration/config.js';
import { writeConfig } from '../configuration/kept-config.js';
import { saveDesktopPreferenceValues } from '../configuration/renderer-storage.js';
import { shellPlatform } from '../shell/platform.js';
import { quitAfterClosingServer } from '../shutdown.js';
import { state } from '../state.js';
import { recordTelemetryUpdateState } from '../telemetry/startup.js';
import { desktopText } from '../texts/current-text.js';
import { createDesktopTranslator } from '../texts/translators.js';
import { ask } from '../window/dialogs.js';
import { createUpdateCheckScheduler } from './check-schedule.js';
import { createDesktopUpdateController } from './controller.js';
import {
  launchMacDevelopmentHandoffUpdate,
  macAppBundlePathFromExecutable,
  prepareMacDevelopmentHandoffUpdate,
} from './mac/handoff-update.js';
import {
  macShipItJobLabelForBuildInfo,
  preserveMacUpdateAppPath,
  pruneObsoleteMacUpdatePackages,
} from './mac/updater-cache.js';
import { showDesktopUpdateStatus } from './update-status.js';
import {
  prepareWindowsAppUpdate,
  requireWholeWindowsUpdate,
  windowsPreparedUpdateLaunch,
} from './windows/update-cache.js';

/** Where the platform's updater keeps its packages on macOS. */
function macUpdaterCache() {
  return { homeDir: homedir(), jobLabel: macShipItJobLabelForBuildInfo(BUILD_INFO) };
}

/** Makes what finds, prepares and installs updates, and what decides when to look. Neither runs yet. */
export function installUpdateController(): void {
  const { shell } = state;
  const userDataDir = shell.path('userData');
  const launchArgs = shell.argv.slice(1);

  const controller = createDesktopUpdateController({
    buildInfo: BUILD_INFO,
    isPackaged: shell.packaged,
    platform: shellPlatform(shell),
    updater: shell.mac?.updater,
    translate: (key, values) =>
      createDesktopTranslator(state.desktopRepositoryState.preferences, { app: shell })(
        key,
        values,
      ),
    async showMessage(message, detail) {
      await ask({ type: 'info', message, detail, buttons: [desktopText('common.ok')] });
    },
    showUpdateStatus: (status) => void showDesktopUpdateStatus(status),
    recordUpdateState: recordTelemetryUpdateState,
    getUpdatePreferences: () => state.desktopRepositoryState.preferences,
    saveUpdatePreferences: (patch) => saveDesktopPreferenceValues({ ...patch }),
    getDevelopmentHandoff: () => state.desktopRepositoryState.developmentHandoff ?? null,
    async saveDevelopmentHandoff(handoff) {
      await writeConfig((now) => saveDesktopDevelopmentHandoff({ ...now, handoff }));
    },
    async prepareDevelopmentHandoffUpdate({ manifest, handoff }) {
      const prepared = await prepareMacDevelopmentHandoffUpdate({
        manifest,
        handoff,
        userDataDir,
        targetAppPath: macAppBundlePathFromExecutable(),
        launchArgs,
      });
      const scriptModeVariable = shell.mac?.scriptModeVariable ?? '';
      return () => launchMacDevelopmentHandoffUpdate({ prepared, scriptModeVariable });
    },
    async prepareWindowsUpdate(manifest) {
      const prepared = await prepareWindowsAppUpdate({ manifest, files: shell.files });
      return async () => {
        await requireWholeWindowsUpdate(prepared, shell.files);
        await windowsPreparedUpdateLaunch({ prepared, args: launchArgs });
      };
    },
    prepareMacUpdateInstallation: () =>
      preserveMacUpdateAppPath({
        ...macUpdaterCache(),
        targetAppPath: macAppBundlePathFromExecutable(),
      }),
    cleanupMacUpdateCache: () => pruneObsoleteMacUpdatePackages(macUpdaterCache()),
    requestQuitForUpdate: () => quitAfterClosingServer({ comesBack: true }),
  });
  state.updateController = controller;
  state.updateCheckScheduler = createUpdateCheckScheduler({
    checkForUpdates: (options) => controller.checkForUpdates(options),
  });
}
