import { compareAppVersions } from '../../versions.js';
import {
  failureDetail,
  type KnownUpdate,
  type PendingUpdate,
  type Trigger,
  type UpdateReports,
} from './pending-update.js';
import { readRelease, type ReleasedUpdate } from './release.js';
import type { RememberedVersions } from './remembered-versions.js';
import type { UpdateSettings } from './update-settings.js';
import type { UpdateWay } from './update-way.js';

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

/** The user can ask for a check that has begun by itself: from then on it answers them. */
export interface UpdateCheck {
  trigger: Trigger;
}

/** All that looking for an update needs besides the way in which it comes. */
export interface UpdateSurroundings {
  readonly runningVersion: string;
  readonly settings: UpdateSettings;
  readonly reports: UpdateReports;
  readonly versions: RememberedVersions;
  readonly known: KnownUpdate;
  readonly readFeed: () => Promise<unknown>;
}

/** Fetches an update in its way, and tells of it. */
export async function fetchUpdate(
  update: PendingUpdate,
  way: UpdateWay,
  reports: UpdateReports,
  { trigger, isRepeated }: { readonly trigger: Trigger; readonly isRepeated: boolean },
): Promise<UpdateResult> {
  if (update.state === 'downloading') return 'busy';
  if (update.state === 'downloaded') return 'unavailable';
  update.trigger = trigger;
  update.state = 'downloading';
  try {
    await way.keepChoice(update, isRepeated);
  } catch (error) {
    return reports.fail(update, 'updates.saveChoiceFailed', null, error);
  }
  reports.send('downloading', 'updates.downloading', { version: update.version });
  try {
    const launch = await way.fetch(update);
    if (!launch) return 'downloading';
    update.launch = launch;
  } catch (error) {
    const { key, ...failure } = way.failure;
    return reports.fail(update, key, failure, error);
  }
  return reports.succeed(update);
}

/** Fetches a newer release, unless one that is as new is ready already. */
async function takeRelease(
  release: ReleasedUpdate,
  trigger: Trigger,
  way: UpdateWay,
  { reports, known }: UpdateSurroundings,
): Promise<UpdateResult> {
  const { version } = release;
  const ready = known.update?.state === 'downloaded' ? known.update.version : '';
  if (ready !== '' && compareAppVersions(ready, version) >= 0) {
    void reports.record(trigger, { state: 'downloaded', to_version: ready });
    if (trigger === 'manual') reports.remind({ version: ready });
    return 'downloaded';
  }
  const update: PendingUpdate = { ...release, trigger, state: 'available' };
  known.update = update;
  void reports.record(trigger, { state: 'available', to_version: version });
  reports.announce(update);
  await way.remember(version);
  return fetchUpdate(update, way, reports, { trigger, isRepeated: false });
}

/** Asks the feed for the newest release, and fetches it when it is newer than the running version. */
export async function lookForUpdate(
  check: UpdateCheck,
  way: UpdateWay,
  surroundings: UpdateSurroundings,
): Promise<UpdateResult> {
  const { runningVersion, settings, reports, versions, known, readFeed } = surroundings;
  await way.beforeCheck();
  if (check.trigger === 'manual') reports.send('checking', 'updates.checking');
  let manifest: unknown;
  try {
    manifest = await readFeed();
  } catch (error) {
    const failure = { error_code: 'network' } as const;
    return reports.refuse(check.trigger, 'updates.checkFailed', failure, failureDetail(error));
  }
  const release = readRelease(manifest, runningVersion, way, settings);
  switch (release.kind) {
    case 'unusable': {
      const { reason, version } = release;
      const failure = { error_code: 'manifest', ...(version && { to_version: version }) } as const;
      return reports.refuse(check.trigger, reason, failure);
    }
    case 'current': {
      const wasShown = known.update !== null;
      known.update = null;
      void reports.record(check.trigger, { state: 'current', to_version: release.version });
      await versions.forget();
      const isAsked = check.trigger === 'manual';
      if (isAsked || wasShown) reports.send('current', 'updates.current');
      if (isAsked) await reports.showMessage('updates.current');
      return 'current';
    }
    case 'newer':
      return takeRelease(release.update, check.trigger, way, surroundings);
  }
}
