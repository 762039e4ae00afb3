import type { DatasetGranularity } from '../../types/datasets.js';
import type { DatasetTime } from '../dataset-manifest.js';
import { periodStartsBetween } from './calendar.js';
import { type PeriodBucket, sourcePeriodsOf } from './period-buckets.js';
import type { SelectedDate } from './row-selection.js';

interface PeriodCoverage {
  readonly shown: readonly PeriodBucket[];
  /** The shown periods that lack source periods. */
  readonly partial: readonly PeriodBucket[];
  /** Left out, since the data begins or ends within them. */
  readonly omitted: readonly PeriodBucket[];
}

export function periodCoverage(
  buckets: readonly PeriodBucket[],
  dates: readonly SelectedDate[],
  view: DatasetGranularity,
  time: DatasetTime,
): PeriodCoverage {
  const days = new Set(dates.map(({ day }) => day));
  const firstDay = dates.at(0)?.day ?? Number.POSITIVE_INFINITY;
  const lastDay = dates.at(-1)?.day ?? Number.NEGATIVE_INFINITY;
  const partial = new Set<PeriodBucket>();
  const omitted = new Set<PeriodBucket>();
  for (const bucket of buckets) {
    const expected = sourcePeriodsOf(bucket, view, time);
    const whole = expected.length > 0 && expected.every((day) => days.has(day));
    const cutOff = expected.length === 0 || expected.some((day) => day < firstDay || day > lastDay);
    // A month of which the data holds only some weeks would pass for a bad month.
    if (cutOff && time.sourceGranularity === 'week' && view !== 'week') omitted.add(bucket);
    else if (!whole) partial.add(bucket);
  }
  return {
    shown: buckets.filter((bucket) => !omitted.has(bucket)),
    partial: [...partial],
    omitted: [...omitted],
  };
}

/** The source periods between two days, both included, that have no row. */
export function missingPeriods(
  dates: readonly SelectedDate[],
  from: number,
  to: number,
  time: DatasetTime,
): number[] {
  const days = new Set(dates.map(({ day }) => day));
  return periodStartsBetween(from, to, time.sourceGranularity, time).filter(
    (day) => !days.has(day),
  );
}
