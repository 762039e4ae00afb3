/** How long the period of one row is, or of one point of a view. */
export type DatasetGranularity = 'day' | 'week' | 'month' | 'quarter';

export type DatasetComponent = 'Chart' | 'DataTable';

/** `from`, `to` and `where` as the author wrote them; the query engine checks them. */
export type DatasetQuery = Readonly<Record<string, unknown>>;

/** What a rendered document asks for in the place of a component that names a dataset. */
export interface DatasetViewRequest {
  readonly component: DatasetComponent;
  /** Path of the manifest, relative to the document. */
  readonly dataset: string;
  readonly attributes: Readonly<Record<string, string>>;
  readonly query: DatasetQuery;
  readonly granularityOptions: readonly DatasetGranularity[];
}

export interface DatasetQueryRequest extends DatasetViewRequest {
  readonly granularity: DatasetGranularity | 'auto';
}

/** What a view of a dataset covers, and what it leaves out. Lists hold the first 20 entries. */
export interface DatasetQueryMeta {
  readonly datasetId: string;
  readonly datasetTitle: string;
  readonly sourceGranularity: DatasetGranularity;
  readonly availableGranularities: readonly DatasetGranularity[];
  /** Views that would put too many periods into a chart. */
  readonly densityLimitedGranularities: readonly DatasetGranularity[];
  readonly granularity: DatasetGranularity;
  readonly from: string;
  readonly to: string;
  readonly dataThrough: string;
  readonly sourceRows: number;
  readonly totalRows: number;
  readonly outputRows: number;
  readonly missingPeriodCount: number;
  readonly missingPeriods: readonly string[];
  readonly missingDateCount: number;
  readonly missingDates: readonly string[];
  readonly partialPeriodCount: number;
  readonly partialPeriods: readonly string[];
  readonly omittedBoundaryPeriodCount: number;
  readonly omittedBoundaryPeriods: readonly string[];
}

export interface DatasetQueryPayload {
  readonly component: DatasetComponent;
  readonly html: string;
  readonly meta: DatasetQueryMeta & {
    readonly manifestPath: string;
    readonly sourcePath: string;
  };
}
