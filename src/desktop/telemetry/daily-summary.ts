import { isRecord } from '../../../public/json-value.js';
import { normalizeRendererTelemetryAction } from '../../../public/telemetry.js';
import { sha256 } from '../../server/hashes.js';
import { shiftLocalDate, validLocalDate } from './dates.js';
import {
  ACTIVITY_DURATION_CONTRACT,
  ENTRY_KINDS,
  MAX_COUNT,
  MAX_DAILY_DURATION_MS,
  MAX_FEATURE_COUNTERS,
  MODES,
  type TelemetryDay,
} from './days.js';
import {
  type Fields,
  hasExactKeys,
  hasOnlyKeys,
  isCount,
  sortedObject,
  validUuidLike,
} from './values.js';

const DURATION_KEYS = [
  'activity_duration_contract',
  'foreground_exposure_ms',
  'interactive_active_ms',
  'mode_foreground_exposure_ms',
  'mode_interactive_ms',
];
const COUNT_KEYS = [
  'launch_count',
  'active_minutes',
  'repository_open_count',
  'repository_switch_count',
  'distinct_repository_count',
  'rolling_30d_distinct_repository_count',
  'worktree_switch_count',
];
const BASE_KEYS = [
  'summary_id',
  'revision',
  ...COUNT_KEYS,
  'launch_counts_by_entry_kind',
  'mode_minutes',
  'feature_counts',
];
const MAX_REVISION = 100_000;

const byCounterKey = new Intl.Collator('en');

/** What leaves the machine of a day: numbers, and nothing that names a repository or a document. */
export function dailySummaryProperties(
  day: TelemetryDay,
  repositoryLastUsed: Readonly<Record<string, string>>,
): Fields {
  const since = shiftLocalDate(day.localDate, -29);
  const recentlyUsed = Object.entries(repositoryLastUsed)
    .filter(([, date]) => since <= date && date <= day.localDate)
    .map(([key]) => key);
  // A repository of that day may have been opened again since.
  const repositories = new Set([...recentlyUsed, ...Object.keys(day.repositoryKeys)]);
  return {
    summary_id: day.summaryId,
    summary_date: day.localDate,
    revision: day.revision,
    launch_count: day.launchCount,
    launch_counts_by_entry_kind: sortedObject(day.launchCountsByEntryKind),
    active_minutes: day.activeMinutes,
    repository_open_count: day.repositoryOpenCount,
    repository_switch_count: day.repositorySwitchCount,
    distinct_repository_count: Object.keys(day.repositoryKeys).length,
    rolling_30d_distinct_repository_count: repositories.size,
    worktree_switch_count: day.worktreeSwitchCount,
    mode_minutes: day.modeMinutes,
    ...(day.activityDurationContract !== '' && {
      activity_duration_contract: day.activityDurationContract,
      foreground_exposure_ms: day.foregroundExposureMs,
      interactive_active_ms: day.interactiveActiveMs,
      mode_foreground_exposure_ms: day.modeForegroundExposureMs,
      mode_interactive_ms: day.modeInteractiveMs,
    }),
    feature_counts: Object.entries(day.featureCounters)
      .toSorted(([one], [other]) => byCounterKey.compare(one, other))
      .map(([, { featureId, dimensions, count }]) => ({
        feature_id: featureId,
        ...(Object.keys(dimensions).length > 0 && { dimensions }),
        count,
      })),
  };
}

/** The sum of a record's counts; NaN when it is none of counts. */
function sumOf(record: unknown, keys: readonly string[], most: number): number {
  if (!isRecord(record) || !hasOnlyKeys(record, keys)) return Number.NaN;
  const counts = Object.values(record);
  return counts.every((count) => isCount(count, most))
    ? counts.reduce((sum, count) => sum + count, 0)
    : Number.NaN;
}

function sumOfModes(record: unknown, most: number): number {
  return isRecord(record) && hasExactKeys(record, MODES) ? sumOf(record, MODES, most) : Number.NaN;
}

export function validActivityDurationProperties(properties: Fields): boolean {
  const {
    activity_duration_contract: contract,
    foreground_exposure_ms: foreground,
    interactive_active_ms: interactive,
    mode_foreground_exposure_ms: foregroundModes,
    mode_interactive_ms: interactiveModes,
  } = properties;
  return (
    contract === ACTIVITY_DURATION_CONTRACT &&
    isCount(foreground, MAX_DAILY_DURATION_MS) &&
    isCount(interactive, foreground) &&
    sumOfModes(foregroundModes, MAX_DAILY_DURATION_MS) === foreground &&
    sumOfModes(interactiveModes, MAX_DAILY_DURATION_MS) === interactive &&
    isRecord(foregroundModes) &&
    isRecord(interactiveModes) &&
    MODES.every((mode) => Number(interactiveModes[mode]) <= Number(foregroundModes[mode]))
  );
}

function isFeatureCount(value: unknown): boolean {
  if (!isRecord(value) || !hasOnlyKeys(value, ['feature_id', 'dimensions', 'count'])) return false;
  const { feature_id: featureId, dimensions = {}, count } = value;
  return (
    isCount(count, MAX_COUNT) &&
    count > 0 &&
    normalizeRendererTelemetryAction({ kind: 'feature', featureId, dimensions }) !== null
  );
}

interface Envelope {
  readonly installId: string;
  readonly envelopeLocalDate: string;
}

function isDatedFor(properties: Fields, { installId, envelopeLocalDate }: Envelope): boolean {
  const { summary_date: date, summary_id: summaryId } = properties;
  return (
    validLocalDate(date) &&
    date <= envelopeLocalDate &&
    validUuidLike(installId) &&
    sha256(`${installId}:${date}`).startsWith(String(summaryId))
  );
}

export function validDailySummaryProperties(properties: Fields, envelope: Envelope): boolean {
  const has = (key: string) => Object.hasOwn(properties, key);
  const hasDate = has('summary_date');
  const hasDurations = DURATION_KEYS.some(has);
  const keys = [
    ...BASE_KEYS,
    ...(hasDate ? ['summary_date'] : []),
    ...(hasDurations ? DURATION_KEYS : []),
  ];
  const { summary_id: summaryId, revision, feature_counts: features } = properties;
  return (
    hasExactKeys(properties, keys) &&
    typeof summaryId === 'string' &&
    /^[\da-f]{32,64}$/.test(summaryId) &&
    isCount(revision, MAX_REVISION) &&
    revision > 0 &&
    (!hasDate || isDatedFor(properties, envelope)) &&
    COUNT_KEYS.every((key) => isCount(properties[key], MAX_COUNT)) &&
    (!hasDurations || validActivityDurationProperties(properties)) &&
    Array.isArray(features) &&
    features.length <= MAX_FEATURE_COUNTERS &&
    features.every(isFeatureCount) &&
    sumOf(properties.launch_counts_by_entry_kind, ENTRY_KINDS, MAX_COUNT) ===
      properties.launch_count &&
    sumOfModes(properties.mode_minutes, MAX_COUNT) === properties.active_minutes &&
    Number(properties.distinct_repository_count) <= Number(properties.repository_open_count) &&
    Number(properties.distinct_repository_count) <=
      Number(properties.rolling_30d_distinct_repository_count)
  );
}
