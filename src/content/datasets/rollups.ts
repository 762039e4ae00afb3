/*
 * Brings the rows of a period down to one value for each field, and shortens long averages and
 * ratios for display. aggregateField takes its figures from the selection's summaries and picks
 * among them by the rollup of the field. It answers null where there is nothing to compute, and
 * throws where a value would depend on chance or leave cells out. withShortAverages works on
 * finished rows and does not change them, but builds new ones.
 */
import type { DatasetGranularity } from '../../types/datasets.js';
import type { DatasetRow } from './dataset-rows.js';
import type { DatasetValue } from './dataset-values.js';
import type { DatasetField } from './manifest-fields.js';
import { datasetQueryError } from './query-error.js';
import type { RowSelection, SelectedDate } from './row-selection.js';

/** The one value that a field shows for all selected rows of a period. */
export function aggregateField(
  { name, rollup }: DatasetField,
  selection: RowSelection,
  dates: readonly SelectedDate[],
  view: DatasetGranularity,
  sourceGranularity: DatasetGranularity,
): DatasetValue {
  // Both sides are summed before the division, so large rows weigh more: 1 of 2 and 9 of 10 give
  // 10 / 12, about 0.83, not the 0.7 that averaging the two ratios would give.
  if (rollup?.op === 'ratioOfSums') {
    const denominator = selection.summarize(rollup.denominator, dates).sum;
    if (denominator === 0) return null;
    return (selection.summarize(rollup.numerator, dates).sum / denominator) * rollup.scale;
  }

  const values = selection.summarize(name, dates);
  const rowCount = dates.reduce((sum, { count }) => sum + count, 0);
  // Without a rollup a value can only be shown as it stands, which takes a single row in the view
  // of the source itself.
  if (!rollup) {
    if (view === sourceGranularity && rowCount === 1) return values.first;
    throw datasetQueryError(
      `Field "${name}" needs a rollup before it can be shown in ${view} view.`,
    );
  }
  const { op } = rollup;
  // This comes before the test for no values, so a period of blank cells counts 0 instead of
  // showing null.
  if (op === 'count') return values.count;
  if (values.count === 0) return null;
  if (op === 'first' || op === 'last') {
    // Each entry of `dates` is one date, so 4 rows on 3 dates mean that some date has several, and
    // their order in the table would decide the result. Rows with a blank cell count here too.
    if (rowCount > dates.length) {
      throw datasetQueryError(
        `Field "${name}" uses ${op}, but multiple rows share a date; filter the dataset to one series before aggregating.`,
      );
    }
    return values[op];
  }
  // The sum and the extremes skip whatever is not a number, so a mixed column would give a result
  // for only part of its cells.
  if (!values.numeric) {
    throw datasetQueryError(`Field "${name}" contains non-numeric values for ${op}.`);
  }
  switch (op) {
    case 'sum':
      return values.sum;
    case 'avg':
      return values.sum / values.count;
    case 'min':
      return values.least;
    case 'max':
      return values.most;
  }
}

/** Only what was divided has as many digits as a number can hold. */
const DIVIDED_DIGITS = 15;
const SHOWN_DIGITS = 5;
const SHOWN_DECIMALS = 2;

function shortened(value: DatasetValue): DatasetValue {
  if (typeof value !== 'number' || Number.isInteger(value)) return value;
  // Short fractions such as 2.5 stay exact. 100 / 3 is written with 17 digits and becomes 33.333;
  // 10000 / 7 has 4 whole digits, so it keeps 6 digits in all and becomes 1428.57.
  if (String(value).replace(/\D/g, '').length < DIVIDED_DIGITS) return value;
  const wholeDigits = String(Math.trunc(Math.abs(value))).length;
  return Number(value.toPrecision(Math.max(SHOWN_DIGITS, wholeDigits + SHOWN_DECIMALS)));
}

/** A column is not wide enough for all digits of an average or a ratio, and nobody reads them. */
export function withShortAverages(
  rows: readonly DatasetRow[],
  fields: readonly DatasetField[],
): DatasetRow[] {
  const averages = fields.filter(
    ({ rollup }) => rollup?.op === 'avg' || rollup?.op === 'ratioOfSums',
  );
  const names = new Set(averages.map(({ name }) => name));
  return rows.map((row) =>
    Object.fromEntries(
      Object.entries(row).map(([name, value]) => [
        name,
        names.has(name) ? shortened(value) : value,
      ]),
    ),
  );
}
