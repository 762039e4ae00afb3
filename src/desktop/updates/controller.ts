import type { Environment } from '../../environment.js';
import type { BuildInfo } from '../../types/build-info.js';
import { isAppVersionNewer } from '../../versions.js';
import type { MacUpdater } from '../shell/types.js';
import { fetchUpdateManifest, macAutoUpdaterFeedUrl } from './feed.js';
import {
  fetchUpdate,
  lookForUpdate,
  type UpdateCheck,
  type UpdateResult,
  type UpdateSurroundings,
} from './look-for-update.js';
import { type HandoffOptions, handoffWay } from './mac/handoff-way.js';
import { type MacUpdaterOptions, macUpdaterWay } from './mac/updater-way.js';
import {
  createUpdateReports,
  type KnownUpdate,
  type PendingUpdate,
  type ReportOptions,
} from './pending-update.js';
import { createRememberedVersions, type UpdatePreferences } from './remembered-versions.js';
import { updateSettings } from './update-settings.js';
import type { UpdateWay } from './update-way.js';
import { type WindowsPackageOptions, windowsPackageWay } from './windows/package-way.js';

export interface UpdateControllerOptions
  extends ReportOptions, HandoffOptions, MacUpdaterOptions, WindowsPackageOptions {
  readonly buildInfo: BuildInfo;
  readonly isPackaged: boolean;
  readonly platform?: string;
  readonly arch?: string;
  readonly environment?: Environment;
  readonly fetchFn?: typeof fetch;
  /** The platform's own, on macOS. */
  readonly updater?: MacUpdater | undefined;
  readonly getUpdatePreferences: () => UpdatePreferences;
  readonly saveUpdatePreferences: (patch: UpdatePreferences) => Promise<unknown>;
  readonly requestQuitForUpdate: () => Promise<unknown>;
}

export interface DesktopUpdateController {
  readonly checkForUpdates: (options?: { readonly manual?: boolean }) => Promise<UpdateResult>;
  /** What the user's one button does: check, try again, or quit to install. */
  readonly handleUpdateAction: () => Promise<UpdateResult>;
  /** Announces an update that an earlier run found. */
  readonly restoreKnownUpdate: () => boolean;
  readonly hasPendingUpdateOnQuit: () => boolean;
  /** The last step of a quit; once it has ended, the app exits by itself. */
  readonly installPendingUpdateOnQuit: () => Promise<void>;
}

/** Null where the app cannot update itself. */
function chooseWay(
  options: UpdateControllerOptions,
  { settings, runningVersion: currentVersion, ...surroundings }: UpdateSurroundings,
): UpdateWay | null {
  const { updater } = options;
  if (!settings.isSupported) return null;
  if (settings.handoffTarget) return handoffWay(options);
  // Only macOS brings one.
  if (!updater) return windowsPackageWay(surroundings.versions, options);
  const feedUrl = () => macAutoUpdaterFeedUrl({ ...settings.feed, currentVersion });
  return macUpdaterWay(updater, { ...surroundings, feedUrl }, options);
}

/** Finds newer releases, gets them ready, and installs them when the app quits. */
export function createDesktopUpdateController(
  options: UpdateControllerOptions,
): DesktopUpdateController {
  const { buildInfo, platform = process.platform, arch = process.arch } = options;
  const { isPackaged, environment = process.env } = options;
  const { version: runningVersion } = buildInfo;
  const settings = updateSettings({ buildInfo, isPackaged, platform, arch, environment });
  const reports = createUpdateReports(runningVersion, options);
  const { record, send, showMessage } = reports;
  const versions = createRememberedVersions(options);
  const known: KnownUpdate = { update: null };
  const readFeed = () =>
    fetchUpdateManifest({ ...settings.feed, fetchFn: options.fetchFn ?? fetch });
  const surroundings = { runningVersion, settings, reports, versions, known, readFeed };
  const way = chooseWay(options, surroundings);
  let running: (UpdateCheck & { readonly result: Promise<UpdateResult> }) | null = null;
  let installedVersion = '';

  const look = async (check: UpdateCheck): Promise<UpdateResult> => {
    void record(check.trigger, { state: 'check_started' });
    if (!way) {
      if (check.trigger === 'manual') await showMessage('updates.unsupportedPlatform');
      return 'unsupported';
    }
    const result = await lookForUpdate(check, way, surroundings);
    const { update } = known;
    const isFailureShown = result === 'error' && check.trigger === 'manual';
    // In the place of an update that is ready all the same.
    if (isFailureShown && update?.state === 'downloaded') reports.remind(update);
    return result;
  };

  const checkForUpdates: DesktopUpdateController['checkForUpdates'] = async ({
    manual = false,
  } = {}) => {
    if (known.update?.state === 'downloading') return 'busy';
    if (running) {
      if (!manual || running.trigger === 'manual') return 'busy';
      // The feed can take half a minute: the user gets the answer for which the app waits already.
      running.trigger = 'manual';
      send('checking', 'updates.checking');
      return running.result;
    }
    if (settings.disabledReason !== '') {
      if (manual) await showMessage(settings.disabledReason);
      return 'disabled';
    }
    const check: UpdateCheck = { trigger: manual ? 'manual' : 'automatic' };
    const result = look(check).finally(() => (running = null));
    running = Object.assign(check, { result });
    return result;
  };

  const recheck = async (restored: PendingUpdate): Promise<UpdateResult> => {
    known.update = null;
    const result = await checkForUpdates({ manual: true });
    if (result === 'error' && !known.update) {
      known.update = { ...restored, state: 'error' };
      send('error', 'updates.checkIncomplete', { version: restored.version, manual: true });
    }
    return result;
  };

  return {
    checkForUpdates,
    async handleUpdateAction() {
      const { update } = known;
      if (!update || !way) return checkForUpdates({ manual: true });
      if (update.restored) return recheck(update);
      if (update.state === 'downloaded') {
        await options.requestQuitForUpdate();
        return 'install-now';
      }
      return fetchUpdate(update, way, reports, { trigger: 'manual', isRepeated: true });
    },
    restoreKnownUpdate() {
      if (settings.disabledReason !== '' || !way) return false;
      const remembered = way.remembered();
      if (remembered.version === '') return false;
      if (!isAppVersionNewer(remembered.version, runningVersion)) return false;
      known.update = { ...remembered, trigger: 'automatic', state: 'available', restored: true };
      reports.announce(known.update);
      return true;
    },
    hasPendingUpdateOnQuit: () => known.update?.state === 'downloaded',
    async installPendingUpdateOnQuit() {
      const { update } = known;
      if (update?.state !== 'downloaded') return;
      const { version, trigger, launch } = update;
      if (version !== '' && version !== installedVersion) {
        installedVersion = version;
        await record(trigger, { state: 'install_started', to_version: version });
      }
      try {
        await launch?.();
      } catch {
        // So it does not start the app either.
        update.state = 'error';
        const failure = { error_code: 'launch', stage: 'install' } as const;
        await record(trigger, { state: 'failed', to_version: version || null, ...failure });
      }
    },
  };
}
