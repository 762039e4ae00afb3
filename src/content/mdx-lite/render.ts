import { createTranslator, type LanguageTag } from '../../../public/i18n.js';
import { escapeText } from '../html-escape.js';
import type { MdxLiteToken } from './block-rule.js';
import { renderChartRows } from './chart.js';
import { renderDataTableRows } from './data-table.js';
import { renderDatasetView } from './dataset-view.js';
import { renderDecisionBox } from './decision-box.js';
import { renderFlowDiagram } from './flow-diagram.js';
import { MDX_MESSAGES, type MdxTranslator } from './messages.js';
import { renderMetricGrid } from './metric-grid.js';
import { extractRows, rowOf } from './rows.js';
import { MDX_LITE_COMPONENT_NAMES } from './syntax.js';
import { renderTimeline } from './timeline.js';

export interface MdxLiteRenderOptions {
  readonly locale?: LanguageTag;
}

/** Attributes are texts; a dataset's answer adds the titles of its columns, by column. */
export type MdxLiteRowAttributes = Readonly<
  Record<string, string | Readonly<Record<string, string>>>
>;

/** What fails shows as an error box in the component's place. */
function renderOrExplain(
  name: string,
  { locale }: MdxLiteRenderOptions,
  render: (translate: MdxTranslator) => string,
): string {
  const translate = createTranslator(MDX_MESSAGES, locale);
  try {
    return render(translate);
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error);
    const text = escapeText(translate('component.error', { message }));
    return `<div class="mdx-component-error" data-mdx-component="${escapeText(name)}">${text}</div>`;
  }
}

/** The HTML of a component in a document. */
export function renderMdxLiteComponent(
  token: MdxLiteToken,
  options: MdxLiteRenderOptions = {},
): string {
  const { meta, content } = token;
  const { name, attributes } = meta;
  return renderOrExplain(name, options, (translate) => {
    if (attributes.dataset !== undefined) return renderDatasetView(token, translate);
    switch (MDX_LITE_COMPONENT_NAMES.find((component) => component === name)) {
      case 'DataTable':
        return renderDataTableRows(extractRows(content), attributes, translate);
      case 'Timeline':
        return renderTimeline(content, attributes, translate);
      case 'Chart':
        return renderChartRows(extractRows(content), attributes, translate);
      case 'DecisionBox':
        return renderDecisionBox(content, attributes, translate);
      case 'MetricGrid':
        return renderMetricGrid(content, attributes, translate);
      case 'FlowDiagram':
        return renderFlowDiagram(content, attributes, translate);
      case undefined:
        throw new Error('Unsupported MDX-lite component.');
    }
  });
}

/** The HTML of a component over the rows of a dataset. */
export function renderMdxLiteRows(
  name: string,
  records: readonly Readonly<Record<string, unknown>>[],
  attributes: MdxLiteRowAttributes = {},
  options: MdxLiteRenderOptions = {},
): string {
  return renderOrExplain(name, options, (translate) => {
    const rows = records.map(rowOf);
    const texts = Object.fromEntries(
      Object.entries(attributes).flatMap(([key, value]) =>
        typeof value === 'string' ? [[key, value]] : [],
      ),
    );
    const { columnLabels } = attributes;
    switch (name) {
      case 'Chart':
        return renderChartRows(rows, texts, translate);
      case 'DataTable':
        return renderDataTableRows(
          rows,
          texts,
          translate,
          new Map(typeof columnLabels === 'object' ? Object.entries(columnLabels) : []),
        );
      default:
        throw new Error('External datasets support Chart and DataTable.');
    }
  });
}
