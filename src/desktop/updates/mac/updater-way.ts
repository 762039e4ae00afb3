import type { MacUpdater } from '../../shell/types.js';
import type { KnownUpdate, UpdateReports } from '../pending-update.js';
import type { RememberedVersions } from '../remembered-versions.js';
import { officialUpdates, type UpdateWay } from '../update-way.js';
import type { MacUpdateCleanup } from './updater-cache.js';

const ERROR_DELAY_MS = 20_000;
const QUIT_PATIENCE_MS = 10_000;

export interface MacUpdaterOptions {
  readonly macErrorDelayMs?: number;
  readonly macQuitPatienceMs?: number;
  readonly prepareMacUpdateInstallation: () => Promise<unknown>;
  readonly cleanupMacUpdateCache: () => Promise<Pick<MacUpdateCleanup, 'complete'>>;
}

interface MacUpdaterSurroundings {
  readonly versions: RememberedVersions;
  readonly reports: UpdateReports;
  /** The updater's events change it too. */
  readonly known: KnownUpdate;
  readonly feedUrl: () => string;
}

function versionIn(...texts: readonly string[]): string {
  const versions = texts.map((text) => /\d+\.\d+\.\d+(?:[-+][\w.-]+)?/.exec(text)?.[0]);
  return versions.find(Boolean) ?? '';
}

/** The platform's own updater downloads and installs, and tells of it by events. */
export function macUpdaterWay(
  updater: MacUpdater,
  { versions, reports, known, feedUrl }: MacUpdaterSurroundings,
  options: MacUpdaterOptions,
): UpdateWay {
  let isInstalling = false;
  let heldErrorTimer: NodeJS.Timeout | undefined;
  /** The last removal of old packages: whether it left none. */
  let cleanup = Promise.resolve(false);

  const forgetHeldError = () => clearTimeout(heldErrorTimer);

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

  /** Waits until the updater ends this process. When it does not, a process without a window is left. */
  const install = async () => {
    isInstalling = true;
    forgetHeldError();
    await options.prepareMacUpdateInstallation();
    const ended = new Promise<void>((resolve, reject) => {
      updater.on('error', reject);
      setTimeout(resolve, options.macQuitPatienceMs ?? QUIT_PATIENCE_MS);
    });
    updater.quitAndInstall();
    await ended;
  };

  updater.on('none', () => {
    forgetHeldError();
    const { update } = known;
    if (update?.state !== 'downloading') return;
    const { version, trigger } = update;
    update.state = 'error';
    const failure = { error_code: 'manifest', stage: 'download' } as const;
    void reports.record(trigger, { state: 'failed', to_version: version || null, ...failure });
    reports.send('error', 'updates.packageUnavailable', { version, manual: trigger === 'manual' });
  });
  updater.on('available', () => {
    forgetHeldError();
    if (known.update?.state !== 'downloading') return;
    reports.send('downloading', 'updates.downloading', { version: known.update.version });
  });
  updater.on('error', (error) => {
    // There is no window left in which to tell of it.
    if (isInstalling) return;
    // The updater often goes on by itself and reports the download soon after.
    forgetHeldError();
    heldErrorTimer = setTimeout(() => {
      const update = known.update ?? { version: '', trigger: 'automatic', state: 'error' };
      const failure = { error_code: 'unknown', stage: 'download' } as const;
      void reports.fail(update, 'updates.downloadFailed', failure, error);
    }, options.macErrorDelayMs ?? ERROR_DELAY_MS);
  });
  updater.on('downloaded', (releaseName, updateUrl) => {
    forgetHeldError();
    const { update } = known;
    known.update = update?.version
      ? update
      : {
          version: versionIn(releaseName, updateUrl),
          trigger: update?.trigger ?? 'automatic',
          state: 'downloading',
        };
    known.update.launch = install;
    reports.succeed(known.update);
    void removeOldPackages();
  });

  return {
    ...officialUpdates(versions),
    async beforeCheck() {
      if (known.update?.state === 'downloaded' && !(await cleanup)) await removeOldPackages();
      forgetHeldError();
    },
    async fetch() {
      updater.setFeed(feedUrl());
      updater.check();
      return null;
    },
    failure: { key: 'updates.downloadFailed', error_code: 'network', stage: 'download' },
  };
}
