import type { DatasetGranularity } from '../types/datasets.js';
import {
  type CalendarRules,
  formatDay,
  parseDay,
  periodStart,
  periodStartsBetween,
} from './datasets/calendar.js';

/** Finest first, the order of every list of granularities. */
export const DATASET_GRANULARITIES: readonly DatasetGranularity[] = Object.freeze([
  'day',
  'week',
  'month',
  'quarter',
]);

export function parseDatasetGranularity(
  value: string | null | undefined,
): DatasetGranularity | undefined {
  const name = value?.trim().toLowerCase();
  return DATASET_GRANULARITIES.find((granularity) => granularity === name);
}

export function isDatasetGranularity(value: string | null | undefined): boolean {
  return parseDatasetGranularity(value) !== undefined;
}

/** The requested views that rows of the source granularity can be rolled up into. */
export function datasetGranularitiesForSource(
  sourceGranularity: string,
  requested: readonly string[] = DATASET_GRANULARITIES,
): DatasetGranularity[] {
  const source = parseDatasetGranularity(sourceGranularity);
  if (!source) return [];
  const wanted = new Set(requested.map(parseDatasetGranularity));
  return DATASET_GRANULARITIES.slice(DATASET_GRANULARITIES.indexOf(source)).filter((granularity) =>
    wanted.has(granularity),
  );
}

/** Whether the YYYY-MM-DD text names the first day of a period. */
export function isDatasetPeriodStart(
  value: string,
  granularity: string,
  weekStartsOn?: string,
): boolean {
  const day = parseDay(value);
  const period = parseDatasetGranularity(granularity);
  if (day === undefined || !period) return false;
  return periodStart(day, period, weekStartsOn === undefined ? {} : { weekStartsOn }) === day;
}

export function datasetPeriodStartsBetween(
  from: string,
  to: string,
  granularity: string,
  rules?: CalendarRules,
): string[] {
  const first = parseDay(from);
  const last = parseDay(to);
  const period = parseDatasetGranularity(granularity);
  if (first === undefined || last === undefined || !period) return [];
  return periodStartsBetween(first, last, period, rules).map(formatDay);
}
