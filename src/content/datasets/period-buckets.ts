import type { DatasetGranularity } from '../../types/datasets.js';
import type { DatasetTime } from '../dataset-manifest.js';
import { formatDay, nextPeriodStart, periodStart, periodStartsBetween } from './calendar.js';
import type { SelectedDate } from './row-selection.js';

/** The rows that one period of a view is made of. */
export interface PeriodBucket {
  readonly start: number;
  /** The last day of the period. */
  readonly end: number;
  readonly dates: SelectedDate[];
}

/** A week counts, whole, in the month or quarter in which its fourth day lies. */
function daysToOwner(view: DatasetGranularity, { sourceGranularity }: DatasetTime): number {
  return sourceGranularity === 'week' && view !== 'week' ? 3 : 0;
}

function bucketEnd(start: number, view: DatasetGranularity): number {
  return nextPeriodStart(start, view) - 1;
}

/** How many periods of a view have rows; counting alone is much cheaper than filling buckets. */
export function countPeriods(
  dates: readonly SelectedDate[],
  view: DatasetGranularity,
  time: DatasetTime,
): number {
  const shift = daysToOwner(view, time);
  let count = 0;
  let end = Number.NEGATIVE_INFINITY;
  for (const { day } of dates) {
    if (day + shift <= end) continue;
    end = bucketEnd(periodStart(day + shift, view, time), view);
    count += 1;
  }
  return count;
}

/** Puts rows, earliest first, into the periods of a view; periods without rows are left out. */
export function bucketRows(
  dates: readonly SelectedDate[],
  view: DatasetGranularity,
  time: DatasetTime,
): PeriodBucket[] {
  const shift = daysToOwner(view, time);
  const buckets: PeriodBucket[] = [];
  for (const dated of dates) {
    const day = dated.day + shift;
    const current = buckets.at(-1);
    if (current && day <= current.end) {
      current.dates.push(dated);
    } else {
      const start = periodStart(day, view, time);
      buckets.push({ start, end: bucketEnd(start, view), dates: [dated] });
    }
  }
  return buckets;
}

/** The source periods that belong to a bucket, whether or not they have rows. */
export function sourcePeriodsOf(
  { start, end }: PeriodBucket,
  view: DatasetGranularity,
  time: DatasetTime,
): number[] {
  const shift = daysToOwner(view, time);
  return periodStartsBetween(start - shift, end - shift, time.sourceGranularity, time);
}

export function periodLabel(start: number, view: DatasetGranularity): string {
  const date = formatDay(start);
  switch (view) {
    case 'day':
    case 'week':
      return date;
    case 'month':
      return date.slice(0, 7);
    case 'quarter':
      return `${date.slice(0, 4)}-Q${Math.ceil(Number(date.slice(5, 7)) / 3)}`;
  }
}
