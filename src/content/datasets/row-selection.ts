/*
 * Selects the rows of a table by range and filters, and summarizes its columns over them. The
 * selection is a byte for each row, 1 when selected: the range sets the marks, the filters clear
 * some, and the rest are counted by date. The returned summarize keeps using these marks, so the
 * dates passed to it should come from the same selection. The code relies on dates in ascending
 * order whose rows lie one after another, from `begin` up to but not including `end`.
 */
import { withDecimals } from '../number-text.js';
import type { DatasetTable, DateRows } from './dataset-table.js';
import type { DatasetValue } from './dataset-values.js';
import { type RowFilter, passesFilter } from './query-filters.js';
import type { QueryRange } from './query-range.js';

/** A date with the number of its rows that were selected, at least one. */
export interface SelectedDate extends DateRows {
  readonly count: number;
}

/** What the values of a field come to; blank cells take no part. */
interface ValueSummary {
  readonly count: number;
  readonly first: DatasetValue;
  readonly last: DatasetValue;
  /** Whether all values are numbers; what follows counts numbers only. */
  readonly numeric: boolean;
  readonly sum: number;
  readonly least: number;
  readonly most: number;
}

export interface RowSelection {
  readonly dates: readonly SelectedDate[];
  summarize(name: string, dates: readonly SelectedDate[]): ValueSummary;
}

/** The rows within the range that pass every filter. */
export function selectRows(
  table: DatasetTable,
  { from = Number.NEGATIVE_INFINITY, to = Number.POSITIVE_INFINITY }: QueryRange,
  filters: readonly RowFilter[],
): RowSelection {
  const inRange = table.dates.filter(({ day }) => day >= from && day <= to);
  // If the first date in range begins at row 4 and the last ends at 9, the array has 9 places,
  // with ones from 4 to 8. Without a date in range it is empty.
  const selected = new Uint8Array(inRange.at(-1)?.end ?? 0).fill(1, inRange.at(0)?.begin);
  // A filter only clears marks and never sets one, so a row must pass them all and their order
  // does not matter.
  for (const filter of filters) applyFilter(filter, table.column(filter.field), selected);
  return {
    dates: inRange
      .map(({ date, day, begin, end }) => ({
        date,
        day,
        begin,
        end,
        count: countSelected(begin, end, selected),
      }))
      .filter(({ count }) => count > 0),
    summarize(name, dates) {
      const summary = summarize(table.column(name), dates, selected);
      // Adding fractions leaves tails, as 0.1 + 0.2 gives 0.30000000000000004, so the sum is
      // passed on with the decimals of its column.
      return { ...summary, sum: withDecimals(summary.sum, table.decimals(name)) };
    },
  };
}

function applyFilter(
  filter: RowFilter,
  column: readonly DatasetValue[],
  selected: Uint8Array,
): void {
  for (let row = 0; row < selected.length; row += 1) {
    if (selected[row] === 1 && !passesFilter(filter, column[row] ?? null)) selected[row] = 0;
  }
}

function countSelected(begin: number, end: number, selected: Uint8Array): number {
  let count = 0;
  // The marks are 0 or 1, so their sum is the number of selected rows.
  for (let row = begin; row < end; row += 1) count += selected[row] ?? 0;
  return count;
}

function summarize(
  column: readonly DatasetValue[],
  dates: readonly DateRows[],
  selected: Uint8Array,
): ValueSummary {
  let count = 0;
  let firstRow = -1;
  let lastRow = -1;
  let numeric = true;
  let sum = 0;
  // These stay infinite when no number is found, so `count` and `numeric` must be checked before
  // they are used, as aggregateField does.
  let least = Number.POSITIVE_INFINITY;
  let most = Number.NEGATIVE_INFINITY;
  for (const { begin, end } of dates) {
    for (let row = begin; row < end; row += 1) {
      const value = column[row] ?? null;
      if (value === null || selected[row] === 0) continue;
      // First and last go by the order in which rows are visited, so `dates` must come earliest
      // first.
      if (count === 0) firstRow = row;
      lastRow = row;
      count += 1;
      if (typeof value === 'number') {
        sum += value;
        if (value < least) least = value;
        if (value > most) most = value;
      } else {
        numeric = false;
      }
    }
  }
  // With no values the index is still -1, which reads as undefined and becomes null.
  const first = column[firstRow] ?? null;
  const last = column[lastRow] ?? null;
  return { count, first, last, numeric, sum, least, most };
}
