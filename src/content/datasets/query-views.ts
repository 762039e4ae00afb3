import type { DatasetComponent, DatasetGranularity } from '../../types/datasets.js';
import {
  datasetGranularitiesForSource,
  isDatasetGranularity,
  parseDatasetGranularity,
} from '../dataset-granularity.js';
import { datasetQueryError } from './query-error.js';

/** About six units of a chart's width are left for each period. */
const MAX_READABLE_CHART_PERIODS = 120;

/** The offered views that rows of the source granularity can be rolled up into. */
export function compatibleViews(
  source: DatasetGranularity,
  options: readonly string[],
): DatasetGranularity[] {
  if (options.length === 0) {
    throw datasetQueryError('granularityOptions must contain at least one time view.');
  }
  if (options.some((option) => option.trim() !== '' && !isDatasetGranularity(option))) {
    throw datasetQueryError('granularityOptions supports day, week, month, and quarter.');
  }
  const views = datasetGranularitiesForSource(source, options);
  if (views.length === 0) {
    throw datasetQueryError(
      `granularityOptions does not include a view supported by ${source} source data.`,
    );
  }
  return views;
}

/** The view asked for; undefined leaves the choice to the data. */
export function requestedView(
  granularity: string,
  source: DatasetGranularity,
  compatible: readonly DatasetGranularity[],
): DatasetGranularity | undefined {
  const name = granularity.trim().toLowerCase();
  if (name === '' || name === 'auto') return undefined;
  const view = parseDatasetGranularity(name);
  if (!view) throw datasetQueryError(`Unsupported granularity: ${granularity}.`);
  if (!compatible.includes(view)) {
    throw datasetQueryError(
      `${view} view is unavailable for ${source} source data. Available: ${compatible.join(', ')}.`,
    );
  }
  return view;
}

/** The views in which a component can be read; when a chart has none, the coarsest must do. */
export function availableViews(
  component: DatasetComponent,
  compatible: readonly DatasetGranularity[],
  countPeriods: (view: DatasetGranularity) => number,
): readonly DatasetGranularity[] {
  if (component === 'DataTable') return compatible;
  const readable = compatible.filter((view) => countPeriods(view) <= MAX_READABLE_CHART_PERIODS);
  return readable.length > 0 ? readable : compatible.slice(-1);
}
