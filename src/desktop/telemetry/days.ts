import type { RendererTelemetryAction } from '../../../public/telemetry.js';
import { sha256 } from '../../server/hashes.js';
import type { ViewMode } from '../../types/preferences.js';
import { validLocalDate } from './dates.js';
import { isCount, isOneOf } from './values.js';

export const ENTRY_KINDS = [
  'manual',
  'deep_link',
  'update_restart',
  'windows_bootstrap',
  'unknown',
] as const;
type EntryKind = (typeof ENTRY_KINDS)[number];

/** In alphabetical order, which decides who gets a minute that two modes share evenly. */
export const MODES = ['live', 'preview', 'source'] as const satisfies readonly ViewMode[];

export const ACTIVITY_DURATION_CONTRACT = 'foreground_interactive_v1';

export const MAX_COUNT = 1_000_000;
export const MAX_FEATURE_COUNTERS = 100;
/** Two days: a day of travel may be longer than 24 hours. */
export const MAX_DAILY_DURATION_MS = 172_800_000;
export const MINUTE = 60_000;

export type ModeTimes = Readonly<Record<ViewMode, number>>;
export const NO_TIME: ModeTimes = { preview: 0, source: 0, live: 0 };

type FeatureAction = Extract<RendererTelemetryAction, { kind: 'feature' }>;

export interface FeatureCounter {
  readonly featureId: FeatureAction['featureId'];
  readonly dimensions: FeatureAction['dimensions'];
  readonly count: number;
}

/** What was used on one calendar day of the machine. */
export interface TelemetryDay {
  readonly localDate: string;
  readonly summaryId: string;
  readonly revision: number;
  /** Whether it changed since its last summary. */
  readonly dirty: boolean;
  readonly lastQueuedRevision: number;
  readonly lastUploadedRevision: number;
  readonly lastAutoQueuedRevision: number;
  readonly launchCount: number;
  readonly launchCountsByEntryKind: Readonly<Partial<Record<EntryKind, number>>>;
  readonly activeMinutes: number;
  readonly repositoryOpenCount: number;
  readonly repositorySwitchCount: number;
  readonly worktreeSwitchCount: number;
  readonly repositoryKeys: Readonly<Record<string, true>>;
  readonly modeMinutes: ModeTimes;
  /** Empty for a day that earlier versions began: it goes on counting whole minutes as they did. */
  readonly activityDurationContract: typeof ACTIVITY_DURATION_CONTRACT | '';
  readonly foregroundExposureMs: number;
  readonly interactiveActiveMs: number;
  readonly modeForegroundExposureMs: ModeTimes;
  readonly modeInteractiveMs: ModeTimes;
  readonly legacyInteractiveRemainderMs: number;
  readonly featureCounters: Readonly<Record<string, FeatureCounter>>;
}

/** A stretch of time in which the window was in front, and how much of it somebody worked. */
export interface ActivityDuration {
  readonly foregroundMs: number;
  readonly interactiveMs: number;
  readonly mode?: ViewMode;
  readonly localDate?: string;
}

export function summaryIdOf(installId: string, localDate: string): string {
  return sha256(`${installId}:${localDate}`).slice(0, 32);
}

export function newDay(localDate: string, installId: string): TelemetryDay {
  return {
    localDate,
    summaryId: summaryIdOf(installId, localDate),
    revision: 0,
    dirty: false,
    lastQueuedRevision: 0,
    lastUploadedRevision: 0,
    lastAutoQueuedRevision: 0,
    launchCount: 0,
    launchCountsByEntryKind: {},
    activeMinutes: 0,
    repositoryOpenCount: 0,
    repositorySwitchCount: 0,
    worktreeSwitchCount: 0,
    repositoryKeys: {},
    modeMinutes: NO_TIME,
    activityDurationContract: ACTIVITY_DURATION_CONTRACT,
    foregroundExposureMs: 0,
    interactiveActiveMs: 0,
    modeForegroundExposureMs: NO_TIME,
    modeInteractiveMs: NO_TIME,
    legacyInteractiveRemainderMs: 0,
    featureCounters: {},
  };
}

function next(count: number, counts = true): number {
  return counts ? Math.min(count + 1, MAX_COUNT) : count;
}

export function withLaunch(day: TelemetryDay, entryKind: EntryKind): TelemetryDay {
  if (day.launchCount >= MAX_COUNT) return { ...day, dirty: true };
  const counts = day.launchCountsByEntryKind;
  return {
    ...day,
    dirty: true,
    launchCount: day.launchCount + 1,
    launchCountsByEntryKind: { ...counts, [entryKind]: next(counts[entryKind] ?? 0) },
  };
}

export function withRepository(
  day: TelemetryDay,
  key: string,
  { switched, worktreeSwitch }: { readonly switched: boolean; readonly worktreeSwitch: boolean },
): TelemetryDay {
  return {
    ...day,
    dirty: true,
    repositoryOpenCount: next(day.repositoryOpenCount),
    repositorySwitchCount: next(day.repositorySwitchCount, switched),
    worktreeSwitchCount: next(day.worktreeSwitchCount, worktreeSwitch),
    repositoryKeys: { ...day.repositoryKeys, [key]: true },
  };
}

export function counterKey({
  featureId,
  dimensions,
}: Pick<FeatureCounter, 'featureId' | 'dimensions'>) {
  return `${featureId}:${JSON.stringify(dimensions)}`;
}

/** Null when the day holds too many different uses already. */
export function withFeature(
  day: TelemetryDay,
  { featureId, dimensions }: FeatureAction,
): TelemetryDay | null {
  const key = counterKey({ featureId, dimensions });
  const counter = day.featureCounters[key];
  const isFull = Object.keys(day.featureCounters).length >= MAX_FEATURE_COUNTERS;
  if (!counter && isFull) return null;
  const count = next(counter?.count ?? 0);
  const featureCounters = { ...day.featureCounters, [key]: { featureId, dimensions, count } };
  return { ...day, dirty: true, featureCounters };
}

export function isActivityDuration(duration: ActivityDuration): boolean {
  const { foregroundMs, interactiveMs, mode = 'preview', localDate } = duration;
  return (
    isOneOf(MODES, mode) &&
    isCount(foregroundMs, Number.MAX_SAFE_INTEGER) &&
    foregroundMs > 0 &&
    isCount(interactiveMs, foregroundMs) &&
    (localDate === undefined || validLocalDate(localDate))
  );
}

function plus(times: ModeTimes, mode: ViewMode, time: number): ModeTimes {
  return { ...times, [mode]: times[mode] + time };
}

/** Null when the day is full. */
export function withActivity(day: TelemetryDay, duration: ActivityDuration): TelemetryDay | null {
  const mode = duration.mode ?? 'preview';
  const foreground = Math.min(
    duration.foregroundMs,
    MAX_DAILY_DURATION_MS - day.foregroundExposureMs,
  );
  const interactive = Math.min(
    foreground,
    MAX_DAILY_DURATION_MS - day.interactiveActiveMs,
    duration.interactiveMs,
  );
  if (foreground <= 0) return null;
  const longer = {
    ...day,
    dirty: true,
    foregroundExposureMs: day.foregroundExposureMs + foreground,
    interactiveActiveMs: day.interactiveActiveMs + interactive,
    modeForegroundExposureMs: plus(day.modeForegroundExposureMs, mode, foreground),
    modeInteractiveMs: plus(day.modeInteractiveMs, mode, interactive),
  };
  return day.activityDurationContract === ''
    ? withWholeMinutes(longer, mode, interactive)
    : withProjectedMinutes(longer);
}

function withWholeMinutes(day: TelemetryDay, mode: ViewMode, interactive: number): TelemetryDay {
  const time = day.legacyInteractiveRemainderMs + interactive;
  const minutes = Math.min(Math.floor(time / MINUTE), MAX_COUNT - day.activeMinutes);
  return {
    ...day,
    legacyInteractiveRemainderMs: time - minutes * MINUTE,
    activeMinutes: day.activeMinutes + minutes,
    modeMinutes: plus(day.modeMinutes, mode, minutes),
  };
}

/** The minutes that no mode has whole go to those that come closest, so that the sum is right. */
function withProjectedMinutes(day: TelemetryDay): TelemetryDay {
  const times = day.modeInteractiveMs;
  const activeMinutes = Math.floor(day.interactiveActiveMs / MINUTE);
  const whole = MODES.map((mode) => Math.floor(times[mode] / MINUTE));
  const missing = activeMinutes - whole.reduce((sum, minutes) => sum + minutes, 0);
  const closest = MODES.toSorted((one, other) => (times[other] % MINUTE) - (times[one] % MINUTE));
  const modeMinutes = closest.reduce(
    (minutes, mode, index) =>
      plus(minutes, mode, Math.floor(times[mode] / MINUTE) + (index < missing ? 1 : 0)),
    NO_TIME,
  );
  return { ...day, activeMinutes, modeMinutes };
}
