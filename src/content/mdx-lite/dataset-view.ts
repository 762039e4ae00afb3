import { isRecord } from '../../../public/json-value.js';
import type {
  DatasetComponent,
  DatasetGranularity,
  DatasetQuery,
  DatasetViewRequest,
} from '../../types/datasets.js';
import { DATASET_GRANULARITIES, parseDatasetGranularity } from '../dataset-granularity.js';
import { escapeText } from '../html-escape.js';
import type { MdxLiteToken } from './block-rule.js';
import type { MdxTranslator } from './messages.js';
import { dataBlock, listAttribute } from './rows.js';

export function isDatasetComponent(name: string): name is DatasetComponent {
  return name === 'Chart' || name === 'DataTable';
}

function datasetQueryFromContent(body: string): DatasetQuery {
  if (body.trim() === '') return {};
  const block = dataBlock(body);
  if (block?.format !== 'query') {
    throw new Error('A dataset component body may contain only a fenced query JSON object.');
  }
  let query: unknown;
  try {
    query = JSON.parse(block.data);
  } catch {
    throw new Error('Dataset query must contain valid JSON.');
  }
  if (!isRecord(query)) throw new Error('Dataset query must be a JSON object.');
  return query;
}

function offeredGranularities(attribute: string | undefined): readonly DatasetGranularity[] {
  if (!attribute) return DATASET_GRANULARITIES;
  const options = [...new Set(listAttribute(attribute).map(parseDatasetGranularity))];
  if (options.length > 0 && options.every((option) => option !== undefined)) return options;
  throw new Error('granularityOptions supports day, week, month, and quarter.');
}

/** The place where the page shows a dataset's rows; it holds the request that fetches them. */
export function renderDatasetView(
  { meta: { name: component, attributes: allAttributes }, content }: MdxLiteToken,
  translate: MdxTranslator,
): string {
  if (!isDatasetComponent(component)) {
    throw new Error('External datasets support Chart and DataTable.');
  }
  const { dataset = '', granularity, granularityOptions, ...attributes } = allAttributes;
  if (dataset.trim() === '') {
    throw new Error('dataset must point to a .dataset.json manifest.');
  }
  const query = datasetQueryFromContent(content);
  const options = offeredGranularities(granularityOptions);
  const initial = (granularity || 'auto').trim().toLowerCase();
  if (!['auto', ...options].includes(initial)) {
    throw new Error('granularity must be included in granularityOptions.');
  }

  const request: DatasetViewRequest = {
    component,
    dataset: dataset.trim(),
    attributes,
    query,
    granularityOptions: options,
  };
  const buttons = options.map((option) => {
    const active = option === initial;
    return (
      `<button type="button" class="mdx-dataset-granularity${active ? ' is-active' : ''}"` +
      ` data-dataset-granularity="${option}" aria-pressed="${active}">` +
      `${escapeText(translate(`dataset.${option}`))}</button>`
    );
  });
  return (
    `<section class="mdx-component mdx-dataset-view" data-mdx-component="${component}"` +
    ` data-mdx-dataset-view="true"` +
    ` data-dataset-request="${encodeURIComponent(JSON.stringify(request))}"` +
    ` data-dataset-default-granularity="${initial}">` +
    '<div class="mdx-dataset-controls" role="group"' +
    ` aria-label="${escapeText(translate('dataset.controls'))}" hidden>${buttons.join('')}</div>` +
    '<div class="mdx-dataset-result" data-dataset-result aria-live="polite">' +
    `<p class="mdx-dataset-loading">${escapeText(translate('dataset.loading'))}</p></div></section>`
  );
}
