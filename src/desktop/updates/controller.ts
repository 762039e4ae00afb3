import { isRecord, trimmedText } from '../../../public/settings-preferences.js';
import type { Environment } from '../../environment.js';
import type { BuildInfo } from '../../types/build-info.js';
import { compareAppVersions, isAppVersionNewer, validSemanticVersion } from '../../versions.js';
import type { MacUpdater } from '../shell/types.js';
import type { UpdateTelemetryState } from '../telemetry/update-properties.js';
import type { DesktopMessageKey } from '../texts/desktop-messages.js';
import {
  type DevelopmentHandoffReceipt,
  developmentHandoffReceiptForManifest,
  normalizeDevelopmentHandoffReceipt,
  sameDevelopmentHandoffReceipt,
} from './development-handoff.js';
import { fetchUpdateManifest, macAutoUpdaterFeedUrl, updateManifestIdentityError } from './feed.js';
import type { MacUpdateCleanup } from './mac/updater-cache.js';
import {
  createUpdateReports,
  failureDetail,
  type LaunchUpdate,
  type PendingUpdate,
  type ReportOptions,
  type Trigger,
} from './pending-update.js';
import { createRememberedVersions, type UpdatePreferences } from './remembered-versions.js';
import type { UpdateManifest } from './types.js';
import { updateSettings } from './update-settings.js';

const MAC_ERROR_DELAY_MS = 20_000;
const MAC_QUIT_PATIENCE_MS = 10_000;

export type UpdateResult =
  | 'busy'
  | 'disabled'
  | 'unsupported'
  | 'error'
  | 'current'
  | 'downloading'
  | 'downloaded'
  | 'unavailable'
  | 'install-now';

export interface UpdateControllerOptions extends ReportOptions {
  readonly buildInfo: BuildInfo;
  readonly isPackaged: boolean;
  readonly platform?: string;
  readonly arch?: string;
  readonly environment?: Environment;
  readonly fetchFn?: typeof fetch;
  /** The platform's own, on macOS. */
  readonly updater?: MacUpdater | undefined;
  readonly macErrorDelayMs?: number;
  readonly macQuitPatienceMs?: number;
  readonly getUpdatePreferences: () => UpdatePreferences;
  readonly saveUpdatePreferences: (patch: UpdatePreferences) => Promise<unknown>;
  readonly getDevelopmentHandoff: () => unknown;
  readonly saveDevelopmentHandoff: (receipt: DevelopmentHandoffReceipt) => Promise<unknown>;
  readonly prepareDevelopmentHandoffUpdate: (release: {
    readonly manifest: UpdateManifest;
    readonly handoff: DevelopmentHandoffReceipt;
  }) => Promise<LaunchUpdate>;
  readonly prepareWindowsUpdate: (manifest: UpdateManifest) => Promise<LaunchUpdate>;
  readonly prepareMacUpdateInstallation: () => Promise<unknown>;
  readonly cleanupMacUpdateCache: () => Promise<Pick<MacUpdateCleanup, 'complete'>>;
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

const IDENTITY_MESSAGES = {
  invalid: 'updates.manifestInvalid',
  releaseTrack: 'updates.manifestTrackMismatch',
  channel: 'updates.manifestChannelMismatch',
  platform: 'updates.manifestPlatformMismatch',
} as const;

function hasPackage(manifest: UpdateManifest): boolean {
  const { files } = manifest;
  return isRecord(files) && isRecord(files.zip) && trimmedText(files.zip.url) !== '';
}

function versionIn(...texts: readonly string[]): string {
  const versions = texts.map((text) => /\d+\.\d+\.\d+(?:[-+][\w.-]+)?/.exec(text)?.[0]);
  return versions.find(Boolean) ?? '';
}

/** Finds newer releases, gets them ready, and installs them when the app quits. */
export function createDesktopUpdateController(
  options: UpdateControllerOptions,
): DesktopUpdateController {
  const { buildInfo, updater, platform = process.platform, arch = process.arch } = options;
  const { disabledReason, isSupported, handoffTarget, releaseTrack, feed } = updateSettings({
    buildInfo,
    isPackaged: options.isPackaged,
    platform,
    arch,
    environment: options.environment ?? process.env,
  });
  const { record, send, showMessage, ...reports } = createUpdateReports(buildInfo.version, options);
  const versions = createRememberedVersions(options);

  let isChecking = false;
  let pending: PendingUpdate | null = null;
  let installedVersion = '';
  let isInstalling = false;
  let heldErrorTimer: NodeJS.Timeout | undefined;
  /** The last removal of old packages: whether it left none. */
  let cleanup = Promise.resolve(false);

  /** Tells of a check that did not get as far as an update. */
  const refuse = async (
    trigger: Trigger,
    key: DesktopMessageKey,
    failure: Pick<UpdateTelemetryState, 'error_code' | 'to_version'>,
    detail = '',
  ): Promise<UpdateResult> => {
    void record(trigger, { state: 'failed', stage: 'check', ...failure });
    if (trigger === 'manual') {
      send('error', key, { manual: true, ...(detail && { detail }) });
      await showMessage(key, detail);
    }
    return 'error';
  };

  const removeOldPackages = () => {
    cleanup = cleanup.then(async () => {
      try {
        return (await options.cleanupMacUpdateCache()).complete;
      } catch {
        return false;
      }
    });
    return cleanup;
  };

  const forgetHeldError = () => clearTimeout(heldErrorTimer);

  const download = async (
    update: PendingUpdate,
    trigger: Trigger,
    { saveReceipt }: { readonly saveReceipt: boolean },
  ): Promise<UpdateResult> => {
    if (update.state === 'downloading') return 'busy';
    if (update.state === 'downloaded') return 'unavailable';
    const { version, manifest = {}, handoff } = update;
    update.trigger = trigger;
    update.state = 'downloading';
    if (handoff && saveReceipt) {
      try {
        await options.saveDevelopmentHandoff(handoff);
      } catch (error) {
        return reports.fail(update, 'updates.saveChoiceFailed', null, error);
      }
    }
    send('downloading', 'updates.downloading', { version });
    if (platform === 'darwin' && !handoff) {
      try {
        updater?.setFeed(macAutoUpdaterFeedUrl({ ...feed, currentVersion: buildInfo.version }));
        updater?.check();
        return 'downloading';
      } catch (error) {
        const failure = { error_code: 'network', stage: 'download' } as const;
        return reports.fail(update, 'updates.downloadFailed', failure, error);
      }
    }
    try {
      update.launch = handoff
        ? await options.prepareDevelopmentHandoffUpdate({ manifest, handoff })
        : await options.prepareWindowsUpdate(manifest);
    } catch (error) {
      const failure = { error_code: 'copy', stage: 'prepare' } as const;
      return reports.fail(update, 'updates.prepareFailed', failure, error);
    }
    return reports.succeed(update);
  };

  const discover = async (trigger: Trigger): Promise<UpdateResult> => {
    const manual = trigger === 'manual';
    if (!isSupported) {
      if (manual) await showMessage('updates.unsupportedPlatform');
      return 'unsupported';
    }
    forgetHeldError();
    if (manual) send('checking', 'updates.checking');

    let manifest: unknown;
    try {
      manifest = await fetchUpdateManifest({ ...feed, fetchFn: options.fetchFn ?? fetch });
    } catch (error) {
      const failure = { error_code: 'network' } as const;
      return refuse(trigger, 'updates.checkFailed', failure, failureDetail(error));
    }
    const invalid = { error_code: 'manifest' } as const;
    const identityError = updateManifestIdentityError(manifest, { releaseTrack, ...feed });
    if (identityError) return refuse(trigger, IDENTITY_MESSAGES[identityError], invalid);
    if (!isRecord(manifest) || !validSemanticVersion(manifest.version)) {
      return refuse(trigger, 'updates.manifestVersionInvalid', invalid);
    }
    const handoff = handoffTarget && developmentHandoffReceiptForManifest(manifest);
    if (handoffTarget && !handoff) return refuse(trigger, 'updates.manifestInvalid', invalid);

    const { version } = manifest;
    if (!isAppVersionNewer(version, buildInfo.version)) {
      pending = null;
      void record(trigger, { state: 'current', to_version: version });
      await versions.forget();
      if (manual) {
        send('current', 'updates.current');
        await showMessage('updates.current');
      }
      return 'current';
    }
    if (platform === 'win32' && !hasPackage(manifest)) {
      const failure = { ...invalid, to_version: version };
      return refuse(trigger, 'updates.packageUrlMissing', failure);
    }
    if (pending?.state === 'downloaded' && compareAppVersions(pending.version, version) >= 0) {
      void record(trigger, { state: 'downloaded', to_version: pending.version });
      if (manual) send('downloaded', 'updates.downloaded', { version: pending.version });
      return 'downloaded';
    }
    return announce({
      version,
      trigger,
      state: 'available',
      manifest,
      ...(handoff && { handoff }),
    });
  };

  const announce = async (update: PendingUpdate): Promise<UpdateResult> => {
    const { version, trigger, handoff } = update;
    pending = update;
    void record(trigger, { state: 'available', to_version: version });
    reports.announce(update);
    if (!handoff) await versions.remember(version);
    const saveReceipt = !sameDevelopmentHandoffReceipt(options.getDevelopmentHandoff(), handoff);
    return download(update, trigger, { saveReceipt });
  };

  const checkForUpdates: DesktopUpdateController['checkForUpdates'] = async ({
    manual = false,
  } = {}) => {
    if (isChecking || pending?.state === 'downloading') return 'busy';
    if (disabledReason !== '') {
      if (manual) await showMessage(disabledReason);
      return 'disabled';
    }
    const trigger = manual ? 'manual' : 'automatic';
    isChecking = true;
    void record(trigger, { state: 'check_started' });
    try {
      const isStaged = pending?.state === 'downloaded' && !pending.handoff;
      if (updater && isStaged && !(await cleanup)) await removeOldPackages();
      return await discover(trigger);
    } finally {
      isChecking = false;
    }
  };

  const recheck = async (restored: PendingUpdate): Promise<UpdateResult> => {
    pending = null;
    const result = await checkForUpdates({ manual: true });
    if (result === 'error' && !pending) {
      pending = { ...restored, state: 'error' };
      send('error', 'updates.checkIncomplete', { version: restored.version, manual: true });
    }
    return result;
  };

  const listenToUpdater = (macUpdater: MacUpdater) => {
    macUpdater.on('none', () => {
      forgetHeldError();
      if (pending?.state !== 'downloading') return;
      const { version, trigger } = pending;
      pending.state = 'error';
      const failure = { error_code: 'manifest', stage: 'download' } as const;
      void record(trigger, { state: 'failed', to_version: version || null, ...failure });
      send('error', 'updates.packageUnavailable', { version, manual: trigger === 'manual' });
    });
    macUpdater.on('available', () => {
      forgetHeldError();
      if (pending?.state !== 'downloading') return;
      send('downloading', 'updates.downloading', { version: pending.version });
    });
    macUpdater.on('error', (error) => {
      // There is no window left in which to tell of it.
      if (isInstalling) return;
      // The updater often goes on by itself and reports the download soon after.
      forgetHeldError();
      heldErrorTimer = setTimeout(() => {
        const update = pending ?? { version: '', trigger: 'automatic', state: 'error' };
        const failure = { error_code: 'unknown', stage: 'download' } as const;
        void reports.fail(update, 'updates.downloadFailed', failure, error);
      }, options.macErrorDelayMs ?? MAC_ERROR_DELAY_MS);
    });
    macUpdater.on('downloaded', (releaseName, updateUrl) => {
      forgetHeldError();
      pending = pending?.version
        ? pending
        : {
            version: versionIn(releaseName, updateUrl),
            trigger: pending?.trigger ?? 'automatic',
            state: 'downloading',
          };
      reports.succeed(pending);
      void removeOldPackages();
    });
  };
  if (updater) listenToUpdater(updater);

  /** Waits until the updater ends this process. When it does not, a process without a window is left. */
  const quitThroughUpdater = async (macUpdater: MacUpdater) => {
    const failed = new Promise<void>((resolve) => {
      macUpdater.on('error', () => resolve());
      setTimeout(resolve, options.macQuitPatienceMs ?? MAC_QUIT_PATIENCE_MS);
    });
    macUpdater.quitAndInstall();
    await failed;
  };

  const hasPendingUpdateOnQuit = () => pending?.state === 'downloaded';

  return {
    checkForUpdates,
    async handleUpdateAction() {
      if (pending?.restored) return recheck(pending);
      if (!pending) return checkForUpdates({ manual: true });
      if (pending.state === 'downloaded') {
        await options.requestQuitForUpdate();
        return 'install-now';
      }
      return download(pending, 'manual', { saveReceipt: true });
    },
    restoreKnownUpdate() {
      if (disabledReason !== '' || !isSupported) return false;
      const handoff = handoffTarget
        ? normalizeDevelopmentHandoffReceipt(options.getDevelopmentHandoff())
        : null;
      const version = handoffTarget ? (handoff?.version ?? '') : versions.newest();
      if (version === '' || !isAppVersionNewer(version, buildInfo.version)) return false;
      pending = {
        version,
        trigger: 'automatic',
        state: 'available',
        restored: true,
        ...(handoff && { handoff }),
      };
      reports.announce(pending);
      return true;
    },
    hasPendingUpdateOnQuit,
    async installPendingUpdateOnQuit() {
      if (pending?.state !== 'downloaded') return;
      isInstalling = true;
      forgetHeldError();
      const { version, trigger, launch } = pending;
      if (version !== '' && version !== installedVersion) {
        installedVersion = version;
        await record(trigger, { state: 'install_started', to_version: version });
      }
      try {
        if (launch) {
          await launch();
        } else if (updater) {
          await options.prepareMacUpdateInstallation();
          await quitThroughUpdater(updater);
        }
      } catch {
        const failure = { error_code: 'launch', stage: 'install' } as const;
        await record(trigger, { state: 'failed', to_version: version || null, ...failure });
      }
    },
  };
}
