import { exactObjectKeys, isRecord } from '../../../public/json-value.js';
import { DATASET_GRANULARITIES } from '../../content/dataset-granularity.js';
import { queryDataset } from '../../content/dataset-query.js';
import { withShortAverages } from '../../content/datasets/rollups.js';
import { type MdxLiteRenderOptions, renderMdxLiteRows } from '../../content/mdx-lite/render.js';
import { HttpStatusError } from '../../http-status-error.js';
import type { DatasetQueryPayload, DatasetQueryRequest } from '../../types/datasets.js';
import type { RepositoryInfo } from '../../types/repository.js';
import { resolvePreviewPath } from '../repository/paths.js';
import { loadDataset } from './datasets.js';

const REQUEST_KEYS = [
  'component',
  'dataset',
  'attributes',
  'query',
  'granularity',
  'granularityOptions',
];
const COMPONENTS: readonly unknown[] = ['Chart', 'DataTable'];
const VIEWS: readonly unknown[] = DATASET_GRANULARITIES;
const ATTRIBUTE_NAME = /^[A-Za-z_][\w-]{0,63}$/;
const MAX_DATASET_LENGTH = 512;
const MAX_ATTRIBUTES = 40;
const MAX_ATTRIBUTE_LENGTH = 2000;
const MAX_QUERY_LENGTH = 16_384;

function check(condition: boolean, message: string): asserts condition {
  if (!condition) throw new HttpStatusError(400, message, 'dataset_request_invalid');
}

/** Refuses what is no request of a dataset view, before any file is read. */
export function validateDatasetQueryRequest(body: unknown): asserts body is DatasetQueryRequest {
  check(
    isRecord(body) && exactObjectKeys(body, REQUEST_KEYS),
    'Dataset query request has an invalid shape.',
  );
  const { component, dataset, attributes, query, granularity, granularityOptions } = body;
  check(COMPONENTS.includes(component), 'External datasets support Chart and DataTable.');
  check(
    typeof dataset === 'string' && dataset.trim() !== '' && dataset.length <= MAX_DATASET_LENGTH,
    'Dataset query requires a manifest path.',
  );
  check(
    granularity === 'auto' || VIEWS.includes(granularity),
    'Dataset granularity must be auto, day, week, month, or quarter.',
  );
  check(
    Array.isArray(granularityOptions) &&
      granularityOptions.length > 0 &&
      new Set(granularityOptions).size === granularityOptions.length &&
      granularityOptions.every((option) => VIEWS.includes(option)),
    'Dataset granularityOptions must contain unique day, week, month, or quarter values.',
  );
  check(isRecord(attributes), 'Dataset component attributes must be an object.');
  const entries = Object.entries(attributes);
  check(
    entries.length <= MAX_ATTRIBUTES && entries.every(isAttribute),
    'Dataset component attributes exceed the supported limits.',
  );
  check(isRecord(query), 'Dataset query must be an object.');
  check(
    JSON.stringify(query).length <= MAX_QUERY_LENGTH,
    'Dataset query exceeds the supported size.',
  );
}

function isAttribute([name, value]: readonly [string, unknown]): boolean {
  return (
    ATTRIBUTE_NAME.test(name) && typeof value === 'string' && value.length <= MAX_ATTRIBUTE_LENGTH
  );
}

/** Answers a dataset view of a document with its HTML and what the HTML covers. */
export async function datasetQueryPayload(
  repo: Pick<RepositoryInfo, 'root'>,
  documentFile: string,
  body: unknown,
  options: MdxLiteRenderOptions = {},
): Promise<DatasetQueryPayload> {
  validateDatasetQueryRequest(body);
  const { component, dataset: datasetPath, ...request } = body;
  const document = await resolvePreviewPath(repo.root, documentFile);
  const { manifest, rows, manifestPath, sourcePath } = await loadDataset({
    repoRoot: repo.root,
    documentPath: document.relativePath,
    datasetPath,
  });
  const answer = queryDataset({ ...request, manifest, rows, component });
  const shownRows = withShortAverages(answer.rows, manifest.fields);
  return {
    component,
    html: renderMdxLiteRows(component, shownRows, answer.attributes, options),
    meta: { ...answer.meta, manifestPath, sourcePath },
  };
}
