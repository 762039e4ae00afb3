import type { DatasetGranularity } from '../../types/datasets.js';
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
  if (rollup?.op === 'ratioOfSums') {
    const denominator = selection.summarize(rollup.denominator, dates).sum;
    if (denominator === 0) return null;
    return (selection.summarize(rollup.numerator, dates).sum / denominator) * rollup.scale;
  }

  const values = selection.summarize(name, dates);
  const rowCount = dates.reduce((sum, { count }) => sum + count, 0);
  if (!rollup) {
    if (view === sourceGranularity && rowCount === 1) return values.first;
    throw datasetQueryError(
      `Field "${name}" needs a rollup before it can be shown in ${view} view.`,
    );
  }
  const { op } = rollup;
  if (op === 'count') return values.count;
  if (values.count === 0) return null;
  if (op === 'first' || op === 'last') {
    if (rowCount > dates.length) {
      throw datasetQueryError(
        `Field "${name}" uses ${op}, but multiple rows share a date; filter the dataset to one series before aggregating.`,
      );
    }
    return values[op];
  }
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
