import { isRecord } from '../../../public/json-value.js';
import { normalizeRendererTelemetryAction } from '../../../public/telemetry.js';
import {
  ACTIVITY_DURATION_CONTRACT,
  counterKey,
  ENTRY_KINDS,
  MAX_DAILY_DURATION_MS,
  MINUTE,
  MODES,
  type ModeTimes,
  newDay,
  NO_TIME,
  summaryIdOf,
  type TelemetryDay,
} from './days.js';
import { isCount, isOneOf, nonNegativeInteger, readMap } from './values.js';

function readTimes(value: unknown, most: number): ModeTimes {
  const times = isRecord(value) ? value : {};
  const read = (time: unknown) => Math.min(nonNegativeInteger(time), most);
  return { preview: read(times.preview), source: read(times.source), live: read(times.live) };
}

function sum({ preview, source, live }: ModeTimes): number {
  return preview + source + live;
}

type DurationFields = Pick<
  TelemetryDay,
  | 'activityDurationContract'
  | 'foregroundExposureMs'
  | 'interactiveActiveMs'
  | 'modeForegroundExposureMs'
  | 'modeInteractiveMs'
  | 'legacyInteractiveRemainderMs'
>;

function readDurations(stored: Readonly<Record<string, unknown>>): DurationFields {
  const read = (value: unknown) => Math.min(nonNegativeInteger(value), MAX_DAILY_DURATION_MS);
  const foregroundExposureMs = read(stored.foregroundExposureMs);
  const interactiveActiveMs = read(stored.interactiveActiveMs);
  const modeForegroundExposureMs = readTimes(
    stored.modeForegroundExposureMs,
    MAX_DAILY_DURATION_MS,
  );
  const modeInteractiveMs = readTimes(stored.modeInteractiveMs, MAX_DAILY_DURATION_MS);
  const remainder = stored.legacyInteractiveRemainderMs;
  const legacyInteractiveRemainderMs = isCount(remainder, MINUTE - 1) ? remainder : 0;
  const isBalanced =
    interactiveActiveMs <= foregroundExposureMs &&
    sum(modeForegroundExposureMs) === foregroundExposureMs &&
    sum(modeInteractiveMs) === interactiveActiveMs &&
    MODES.every((mode) => modeInteractiveMs[mode] <= modeForegroundExposureMs[mode]);
  if (!isBalanced) {
    return {
      activityDurationContract: '',
      foregroundExposureMs: 0,
      interactiveActiveMs: 0,
      modeForegroundExposureMs: NO_TIME,
      modeInteractiveMs: NO_TIME,
      legacyInteractiveRemainderMs,
    };
  }
  const hasContract = stored.activityDurationContract === ACTIVITY_DURATION_CONTRACT;
  return {
    activityDurationContract: hasContract ? ACTIVITY_DURATION_CONTRACT : '',
    foregroundExposureMs,
    interactiveActiveMs,
    modeForegroundExposureMs,
    modeInteractiveMs,
    legacyInteractiveRemainderMs,
  };
}

function readCounters(value: unknown): TelemetryDay['featureCounters'] {
  const counters = Object.values(
    readMap(value, (stored) => (isRecord(stored) ? stored : undefined)),
  );
  return Object.fromEntries(
    counters.flatMap(({ featureId, dimensions = {}, count }) => {
      const action = normalizeRendererTelemetryAction({ kind: 'feature', featureId, dimensions });
      if (action?.kind !== 'feature') return [];
      const counter = { ...action, count: nonNegativeInteger(count) };
      return [
        [
          counterKey(counter),
          { featureId: counter.featureId, dimensions: counter.dimensions, count: counter.count },
        ],
      ];
    }),
  );
}

export function isRepositoryKey(key: string): boolean {
  return /^[\da-f]{64}$/.test(key);
}

/** A stored day, laid over a new one: fields of later versions stay as they are. */
export function readDay(value: unknown, localDate: string, installId: string): TelemetryDay {
  const stored = isRecord(value) ? value : {};
  const revision = nonNegativeInteger(stored.revision);
  const lastAutoQueuedRevision = nonNegativeInteger(stored.lastAutoQueuedRevision);
  return {
    ...newDay(localDate, installId),
    ...stored,
    localDate,
    summaryId: summaryIdOf(installId, localDate),
    revision,
    dirty: typeof stored.dirty === 'boolean' ? stored.dirty : lastAutoQueuedRevision !== revision,
    lastQueuedRevision: nonNegativeInteger(stored.lastQueuedRevision),
    lastUploadedRevision: nonNegativeInteger(stored.lastUploadedRevision),
    lastAutoQueuedRevision,
    launchCount: nonNegativeInteger(stored.launchCount),
    launchCountsByEntryKind: readMap(stored.launchCountsByEntryKind, (count, kind) =>
      isOneOf(ENTRY_KINDS, kind) ? nonNegativeInteger(count) : undefined,
    ),
    activeMinutes: nonNegativeInteger(stored.activeMinutes),
    repositoryOpenCount: nonNegativeInteger(stored.repositoryOpenCount),
    repositorySwitchCount: nonNegativeInteger(stored.repositorySwitchCount),
    worktreeSwitchCount: nonNegativeInteger(stored.worktreeSwitchCount),
    repositoryKeys: readMap(stored.repositoryKeys, (_, key) =>
      isRepositoryKey(key) ? true : undefined,
    ),
    modeMinutes: readTimes(stored.modeMinutes, Number.MAX_SAFE_INTEGER),
    ...readDurations(stored),
    featureCounters: readCounters(stored.featureCounters),
  };
}
