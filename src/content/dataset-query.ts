/*
 * Answers a component's request for dataset rows by choosing a time view, selecting rows and
 * rolling them up into periods. Input is settled first: query keys, views, output fields, range
 * and filters. The selection's dates are then grouped into buckets, coverage decides which buckets
 * are shown, and each shown bucket becomes one output row. The metadata is built from the same
 * intermediate results, so it describes just what was drawn, left out or found missing. Limits are
 * checked along the way, before the steps whose work they bound.
 */
import { isRecord, type JsonObject } from '../../public/json-value.js';
import type { DatasetComponent, DatasetGranularity, DatasetQueryMeta } from '../types/datasets.js';
import { DATASET_GRANULARITIES } from './dataset-granularity.js';
import type { DatasetManifest } from './dataset-manifest.js';
import { formatDay } from './datasets/calendar.js';
import { componentFields, PERIOD } from './datasets/component-fields.js';
import type { DatasetRow } from './datasets/dataset-rows.js';
import { datasetTable } from './datasets/dataset-table.js';
import type { DatasetValue } from './datasets/dataset-values.js';
import {
  bucketRows,
  countPeriods,
  type PeriodBucket,
  periodLabel,
} from './datasets/period-buckets.js';
import { periodCoverage, missingPeriods } from './datasets/period-coverage.js';
import { datasetQueryError } from './datasets/query-error.js';
import { normalizeFilters } from './datasets/query-filters.js';
import { readRange } from './datasets/query-range.js';
import { availableViews, compatibleViews, requestedView } from './datasets/query-views.js';
import { aggregateField } from './datasets/rollups.js';
import { type RowSelection, selectRows } from './datasets/row-selection.js';
import type { MdxLiteRowAttributes } from './mdx-lite/render.js';
import type { MdxLiteAttributes } from './mdx-lite/syntax.js';

const QUERY_KEYS = ['from', 'to', 'where'];
/**
 * Compared with the bucket count before boundary periods are omitted, so a query can be refused
 * even if omission would have brought it under the limit.
 */
const MAX_OUTPUT_ROWS = 5000;
/**
 * Counts both end days: from day 19723 to day 19725 is 3 days.
 */
const MAX_RANGE_DAYS = 10_000;
/**
 * Caps the lists in the metadata; the counts beside them stay complete.
 */
const MAX_LISTED_PERIODS = 20;

interface DatasetQueryInput {
  readonly manifest: DatasetManifest;
  readonly rows: readonly DatasetRow[];
  readonly component: DatasetComponent;
  readonly attributes?: MdxLiteAttributes;
  /** `from`, `to` and `where` as the author wrote them. */
  readonly query?: unknown;
  readonly granularity?: string;
  /**
   * Narrows the views that may be offered, whatever granularity asks for.
   */
  readonly granularityOptions?: readonly string[];
}

export interface DatasetQueryResult {
  readonly rows: readonly DatasetRow[];
  readonly attributes: MdxLiteRowAttributes;
  readonly meta: DatasetQueryMeta;
}

/** Turns the rows of a dataset into those that a component draws: one for each period. */
export function queryDataset({
  manifest,
  rows,
  component,
  attributes = {},
  query = {},
  granularity = 'auto',
  granularityOptions = DATASET_GRANULARITIES,
}: DatasetQueryInput): DatasetQueryResult {
  const { time } = manifest;
  const source = time.sourceGranularity;
  const wanted = checkQuery(query);
  const compatible = compatibleViews(source, granularityOptions);
  const requested = requestedView(granularity, source, compatible);
  const shown = componentFields(component, attributes, manifest);
  // A bound in the query wins over the attribute of the same name. Since ?? passes over null and
  // undefined alone, an empty text in the query still hides the attribute.
  const range = readRange(wanted.from ?? attributes.from, wanted.to ?? attributes.to, time);
  const filters = normalizeFilters(wanted.where, manifest.fields);

  // The sorted table is remembered by the identity of the rows array and the manifest. Callers
  // should pass the same objects again to reuse it, and must not change the rows in place, or they
  // would be answered from the old table.
  const selection = selectRows(datasetTable(rows, manifest), range, filters);
  const kept = selection.dates;
  // Taking the ends as first and last day relies on the dates being in ascending order, as the
  // table sorts them.
  const first = kept.at(0);
  const last = kept.at(-1);
  if (!first || !last) throw datasetQueryError('Dataset query returned no rows.');
  // An open end of the range closes at the first or last day that has rows after filtering. A
  // given bound stands even where it lies outside the data.
  const { from = first.day, to = last.day } = range;
  if (to - from + 1 > MAX_RANGE_DAYS) {
    throw datasetQueryError(`Dataset query range must not exceed ${MAX_RANGE_DAYS} days.`);
  }

  const available = availableViews(component, compatible, (view) => countPeriods(kept, view, time));
  // A requested view that is not available gives way to the first available one, and to the source
  // granularity if there is none.
  const view = available.find((candidate) => candidate === requested) ?? available.at(0) ?? source;
  const buckets = bucketRows(kept, view, time);
  // Refused here, before any field is aggregated for these buckets.
  if (buckets.length > MAX_OUTPUT_ROWS) {
    throw datasetQueryError(
      `Dataset query produces ${buckets.length} rows; narrow the time range below ${MAX_OUTPUT_ROWS}.`,
    );
  }

  const coverage = periodCoverage(buckets, kept, view, time);
  if (coverage.shown.length === 0) {
    throw datasetQueryError(
      `Dataset query has no complete ${view} periods after omitting incomplete boundary periods.`,
    );
  }
  const outputRows = coverage.shown.map((bucket) =>
    outputRow(shown.names, selection, bucket, view, manifest),
  );
  // Gaps are sought over the whole range from first to last bound, not just between existing rows.
  // The chosen view plays no part, so the result is the same for weeks as for months.
  const missing = missingPeriods(kept, from, to, time);
  const missingDates = missing.slice(0, MAX_LISTED_PERIODS).map(formatDay);
  const labelsOf = (periods: readonly PeriodBucket[]): string[] =>
    periods.slice(0, MAX_LISTED_PERIODS).map(({ start }) => periodLabel(start, view));

  // The range in from and to can reach past dataThrough, which is the last date with selected
  // rows. The count sourceRows covers the selected rows, totalRows the whole dataset.
  return {
    rows: outputRows,
    attributes: shown.attributes,
    meta: {
      datasetId: manifest.id,
      datasetTitle: manifest.title || manifest.id,
      sourceGranularity: source,
      availableGranularities: available,
      densityLimitedGranularities: compatible.filter((name) => !available.includes(name)),
      granularity: view,
      from: formatDay(from),
      to: formatDay(to),
      dataThrough: last.date,
      sourceRows: kept.reduce((sum, { count }) => sum + count, 0),
      totalRows: rows.length,
      outputRows: outputRows.length,
      missingPeriodCount: missing.length,
      missingPeriods: missingDates,
      missingDateCount: missing.length,
      missingDates,
      partialPeriodCount: coverage.partial.length,
      partialPeriods: labelsOf(coverage.partial),
      omittedBoundaryPeriodCount: coverage.omitted.length,
      omittedBoundaryPeriods: labelsOf(coverage.omitted),
    },
  };
}

/**
 * Checks the shape and the key names alone; the values are left to the range and filter readers. A
 * misspelt key is thus an error instead of a silently ignored condition.
 */
function checkQuery(query: unknown): JsonObject {
  if (!isRecord(query)) throw datasetQueryError('Dataset query must be a JSON object.');
  const unknownKey = Object.keys(query).find((key) => !QUERY_KEYS.includes(key));
  if (unknownKey !== undefined) {
    throw datasetQueryError(`Unsupported dataset query key: ${unknownKey}.`);
  }
  return query;
}

function outputRow(
  names: readonly string[],
  selection: RowSelection,
  { start, dates }: PeriodBucket,
  view: DatasetGranularity,
  { fields, time }: DatasetManifest,
): DatasetRow {
  const valueOf = (name: string): DatasetValue => {
    // Answered before the manifest lookup, because "period" need not be a field there.
    if (name === time.field || name === PERIOD) return periodLabel(start, view);
    // Names written by the author arrive here unchecked from componentFields, so this is where a
    // misspelt column or series is refused.
    const field = fields.find((candidate) => candidate.name === name);
    if (!field) throw datasetQueryError(`Unknown dataset field: ${name}.`);
    return aggregateField(field, selection, dates, view, time.sourceGranularity);
  };
  return Object.fromEntries(names.map((name) => [name, valueOf(name)]));
}
