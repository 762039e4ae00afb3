import { randomBytes, randomUUID } from 'node:crypto';
import { mkdir } from 'node:fs/promises';
import { normalizeRendererTelemetryAction } from '../../../public/telemetry.js';
import { HOSTED_SERVICE_URL } from '../../product-identity.js';
import type { BuildInfo } from '../../types/build-info.js';
import { localDateFor } from './dates.js';
import {
  type ActivityDuration,
  ENTRY_KINDS,
  isActivityDuration,
  type TelemetryDay,
  withActivity,
  withFeature,
  withLaunch,
} from './days.js';
import { TELEMETRY_CHANNEL, type TelemetryAppInfo, validQueuedApp } from './events.js';
import { readStoreFiles, writeStoreFiles } from './store-files.js';
import {
  dayOf,
  readStore,
  type TelemetryContext,
  type TelemetryStore,
  withDay,
  withEarlierSummaries,
  withEvent,
  withPrunedQueue,
  withRepositoryOpened,
  withSummary,
  withUniqueEvent,
} from './store.js';
import { normalizeUpdateProperties, type UpdateTelemetryState } from './update-properties.js';
import { firstBatch, postTelemetryBatch, withFailedUpload, withUploaded } from './upload.js';
import { boundedString, isOneOf, strictTelemetryText } from './values.js';

export const DEFAULT_TELEMETRY_ENDPOINT = `${HOSTED_SERVICE_URL}/telemetry/v1/events`;
export const CHECKPOINT_DELAY_MS = 500;
const MAX_PENDING_OPERATIONS = 200;
const MAX_IDENTITY_LENGTH = 4096;

export interface TelemetryClientOptions {
  readonly enabled?: boolean;
  readonly userDataDir?: string;
  readonly buildInfo?: Partial<BuildInfo>;
  readonly endpoint?: string;
  readonly channel?: string;
  readonly platform?: string;
  readonly arch?: string;
  readonly osVersion?: string;
  readonly now?: () => Date;
  readonly fetchFn?: typeof fetch;
  readonly checkpointDelayMs?: number;
}

/** Counts what is used on this machine. Best effort: it never fails towards its callers. */
export interface TelemetryClient {
  readonly enabled: boolean;
  readonly initialize: () => Promise<boolean>;
  readonly recordLaunch: (entryKind?: string) => boolean;
  readonly recordRepositoryOpened: (
    repositoryIdentity: string,
    options?: { readonly switched?: boolean; readonly worktreeSwitch?: boolean },
  ) => boolean;
  readonly recordFeature: (
    featureId: string,
    dimensions?: Readonly<Record<string, string>>,
  ) => boolean;
  readonly recordActivityDuration: (duration: ActivityDuration) => boolean;
  readonly recordUpdateState: (properties: UpdateTelemetryState) => boolean;
  readonly queueDailySummary: (options?: { readonly localDate?: string }) => Promise<boolean>;
  /** Whether anything was sent. Unforced, it keeps the pause after a failed upload. */
  readonly flush: (options?: {
    readonly force?: boolean;
    readonly timeoutMs?: number;
  }) => Promise<boolean>;
  readonly checkpoint: () => Promise<boolean>;
  readonly shutdown: (options?: {
    readonly upload?: boolean;
    readonly uploadTimeoutMs?: number;
  }) => Promise<void>;
  readonly snapshot: () => TelemetryStore | null;
}

/** Null when a record is refused. */
type Change = (store: TelemetryStore) => TelemetryStore | null;

function appInfoOf(options: TelemetryClientOptions): TelemetryAppInfo | null {
  const { buildInfo = {}, channel = TELEMETRY_CHANNEL, osVersion = '' } = options;
  const app = {
    version: boundedString(buildInfo.version, 40),
    build_id: strictTelemetryText(buildInfo.buildId, 1, 120),
    channel,
    platform: options.platform ?? process.platform,
    arch: options.arch ?? process.arch,
    os_version_major: strictTelemetryText(osVersion.split('.')[0], 0, 12),
  };
  return validQueuedApp(app) ? app : null;
}

/** The client of a build or a machine whose use is not counted. */
const SILENT_CLIENT: TelemetryClient = {
  enabled: false,
  initialize: async () => false,
  recordLaunch: () => false,
  recordRepositoryOpened: () => false,
  recordFeature: () => false,
  recordActivityDuration: () => false,
  recordUpdateState: () => false,
  queueDailySummary: async () => false,
  flush: async () => false,
  checkpoint: async () => false,
  shutdown: async () => undefined,
  snapshot: () => null,
};

export function createTelemetryClient(options: TelemetryClientOptions = {}): TelemetryClient {
  const app = options.enabled ? appInfoOf(options) : null;
  return app ? createCountingClient(app, options) : SILENT_CLIENT;
}

/** What a new start means: a first one, or another version. */
function withStart(store: TelemetryStore, context: TelemetryContext): TelemetryStore {
  const { observedAt, lastSeenVersion } = store.state;
  const { version } = context.app;
  let current = store;
  if (observedAt === '') {
    const properties = { reason: 'first_observed' };
    current = withUniqueEvent(current, 'tessen.installation.observed', properties, context);
  }
  const update = normalizeUpdateProperties(
    {
      state: 'completed',
      trigger: 'automatic',
      from_version: lastSeenVersion,
      to_version: version,
    },
    { appVersion: version },
  );
  if (update) {
    current = withUniqueEvent(current, 'tessen.update.state_changed', { ...update }, context);
  }
  const state = {
    ...current.state,
    observedAt: observedAt || context.now().toISOString(),
    lastSeenVersion: version,
  };
  return { ...current, state };
}

function createCountingClient(
  app: TelemetryAppInfo,
  {
    userDataDir = '',
    endpoint = '',
    now = () => new Date(),
    fetchFn = fetch,
    checkpointDelayMs = CHECKPOINT_DELAY_MS,
  }: TelemetryClientOptions,
): TelemetryClient {
  const context: TelemetryContext = {
    app,
    now,
    randomUUID,
    randomSecret: () => randomBytes(32).toString('hex'),
  };
  const today = () => localDateFor(now());

  let isOff = false;
  /** Null until the files were read. */
  let store: TelemetryStore | null = null;
  let initialization: Promise<void> | null = null;
  /** What is recorded while the files are read. */
  let pending: readonly Change[] = [];
  let checkpointTimer: ReturnType<typeof setTimeout> | undefined;
  let lastWrite = Promise.resolve();
  let lastWritten: TelemetryStore | null = null;

  const switchOff = () => {
    isOff = true;
    store = null;
    pending = [];
  };

  const checkpoint = async () => {
    if (!store) return false;
    clearTimeout(checkpointTimer);
    checkpointTimer = undefined;
    const current = store;
    // A quit asks more than once, and waits for the disk each time.
    if (current !== lastWritten) {
      lastWritten = current;
      lastWrite = lastWrite.then(() => writeStoreFiles(userDataDir, current));
    }
    try {
      await lastWrite;
      return true;
    } catch {
      switchOff();
      return false;
    }
  };

  const record = (change: Change): boolean => {
    if (isOff || !initialization) return false;
    if (!store) {
      pending = [...pending, change].slice(-MAX_PENDING_OPERATIONS);
      return true;
    }
    const changed = change(store);
    if (!changed) return false;
    store = changed;
    checkpointTimer ??= setTimeout(() => void checkpoint(), checkpointDelayMs).unref();
    return true;
  };

  const recordToday = (change: (day: TelemetryDay) => TelemetryDay | null) =>
    record((current) => {
      const summarized = withEarlierSummaries(current, context);
      const day = change(dayOf(summarized, today()));
      return day && withDay(summarized, day);
    });

  const load = async () => {
    await mkdir(userDataDir, { recursive: true });
    const files = await readStoreFiles(userDataDir);
    const loaded = withStart(readStore(files.state, files.queue, context), context);
    const replayed = pending.reduce((current, change) => change(current) ?? current, loaded);
    pending = [];
    store = withPrunedQueue(withEarlierSummaries(replayed, context), now());
    await checkpoint();
  };

  const queueDailySummary: TelemetryClient['queueDailySummary'] = async ({
    localDate = today(),
  } = {}) => {
    const day = store?.state.days[localDate];
    if (!store || !day?.dirty) return false;
    store = withSummary(store, day, context);
    await checkpoint();
    return true;
  };

  const flush: TelemetryClient['flush'] = async ({ force = false, timeoutMs = 0 } = {}) => {
    const isPausing = Date.parse(store?.queue.nextRetryAt ?? '') > now().getTime();
    if (isPausing && !force) return false;
    const deadline = timeoutMs > 0 ? performance.now() + timeoutMs : Number.POSITIVE_INFINITY;
    let hasSent = false;
    for (;;) {
      const events = firstBatch(store?.queue.events ?? []);
      if (events.length === 0) return hasSent;
      const isSent = await postTelemetryBatch({
        endpoint: boundedString(endpoint, 2048) || DEFAULT_TELEMETRY_ENDPOINT,
        events,
        timeLimit: deadline - performance.now(),
        fetchFn,
      });
      if (!store) return hasSent;
      store = isSent ? withUploaded(store, events, today()) : withFailedUpload(store, now());
      await checkpoint();
      if (!isSent) return hasSent;
      hasSent = true;
    }
  };

  return {
    get enabled() {
      return !isOff;
    },
    async initialize() {
      initialization ??= load().catch(switchOff);
      await initialization;
      return store !== null;
    },
    recordLaunch(entryKind = 'unknown') {
      const kind = isOneOf(ENTRY_KINDS, entryKind) ? entryKind : 'unknown';
      return recordToday((day) => withLaunch(day, kind));
    },
    recordRepositoryOpened(identity, { switched = false, worktreeSwitch = false } = {}) {
      if (identity === '' || identity.length > MAX_IDENTITY_LENGTH) return false;
      return record((current) =>
        withRepositoryOpened(current, identity, { switched, worktreeSwitch }, context),
      );
    },
    recordFeature(featureId, dimensions = {}) {
      const action = normalizeRendererTelemetryAction({ kind: 'feature', featureId, dimensions });
      return action?.kind === 'feature' && recordToday((day) => withFeature(day, action));
    },
    recordActivityDuration(duration) {
      const localDate = duration.localDate ?? today();
      if (!isActivityDuration(duration) || localDate > today()) return false;
      return record((current) => {
        const day = withActivity(dayOf(current, localDate), duration);
        if (!day) return null;
        const changed = withDay(current, day);
        // A day that is over gets no other chance.
        return localDate < today() ? withSummary(changed, day, context) : changed;
      });
    },
    recordUpdateState(properties) {
      const tested = normalizeUpdateProperties(properties, { appVersion: app.version });
      if (!tested) return false;
      return record((current) =>
        withEvent(current, 'tessen.update.state_changed', { ...tested }, context),
      );
    },
    queueDailySummary,
    flush,
    checkpoint,
    async shutdown({ upload = false, uploadTimeoutMs = 0 } = {}) {
      await queueDailySummary();
      if (upload) await flush({ force: true, timeoutMs: uploadTimeoutMs });
      await checkpoint();
    },
    snapshot: () => store,
  };
}
