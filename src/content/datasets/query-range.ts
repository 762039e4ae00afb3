/*
 * Reads the two bounds of a query as day numbers and makes sure that they fit the dataset. A blank
 * bound becomes undefined, which selectRows takes as open on that side. Both bounds are parsed
 * before either is compared, so a malformed date is reported ahead of a wrong order.
 */
import { scalarText } from '../../../public/json-value.js';
import type { DatasetTime } from '../dataset-manifest.js';
import { parseDay, periodStart } from './calendar.js';
import { isBlank } from './dataset-values.js';
import { datasetQueryError } from './query-error.js';

export interface QueryRange {
  readonly from: number | undefined;
  readonly to: number | undefined;
}

/** Reads the bounds of a query, both included; each may be missing. */
export function readRange(from: unknown, to: unknown, time: DatasetTime): QueryRange {
  const range = { from: readBound(from, 'from'), to: readBound(to, 'to') };
  // Equal bounds are fine and ask for a single source period.
  if (range.from !== undefined && range.to !== undefined && range.from > range.to) {
    throw datasetQueryError('Dataset query from must not be after to.');
  }
  checkPeriodStart(range.from, 'from', time);
  checkPeriodStart(range.to, 'to', time);
  return range;
}

function readBound(value: unknown, name: string): number | undefined {
  if (isBlank(value)) return undefined;
  const day = parseDay(scalarText(value)?.trim() ?? '');
  if (day === undefined) throw datasetQueryError(`Dataset query ${name} must be YYYY-MM-DD.`);
  return day;
}

function checkPeriodStart(day: number | undefined, name: string, time: DatasetTime): void {
  // A day begins its period when periodStart leaves it unchanged. Where months start on the 1st,
  // monthly data accepts March 1 and refuses March 15.
  if (day !== undefined && periodStart(day, time.sourceGranularity, time) !== day) {
    throw datasetQueryError(
      `Dataset query ${name} must identify a ${time.sourceGranularity} source period start.`,
    );
  }
}
