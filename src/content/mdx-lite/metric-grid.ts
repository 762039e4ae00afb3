import { longestWord } from '../tables/column-layout.js';
import { MAX_ITEMS, restNote } from './bounds.js';
import { textElement } from './markup.js';
import type { MdxTranslator } from './messages.js';
import { extractRows, firstSet, presentText, type Row } from './rows.js';
import { normalizeMetricStatus } from './status-words.js';
import type { MdxLiteAttributes } from './syntax.js';

interface Metric {
  readonly label: string;
  readonly value: string;
  readonly delta: string;
  readonly note: string;
  readonly status: ReturnType<typeof normalizeMetricStatus>;
}

function metricOf(row: Row): Metric {
  /** In a grid of figures, 0 is a figure like any other. */
  const text = (...columns: string[]): string => {
    const cell = firstSet(row, ...columns);
    return cell?.value === 0 ? cell.text : presentText(row, ...columns);
  };
  return {
    label: text('label', 'metric', 'name', 'title'),
    value: text('value', 'current', 'amount', 'count'),
    delta: text('delta', 'change', 'mom', 'yoy'),
    note: text('note', 'description', 'source', 'body'),
    status: normalizeMetricStatus(text('status', 'trend', 'delta', 'change')),
  };
}

/** In the size of the text around. */
const [USUAL_WIDTH, MAX_WIDTH] = [10, 20];

/** Room for the longest word or figure: "1,234,567.8" above a "9" reads as another number. */
function widthAttribute(metrics: readonly Metric[]): string {
  const value = 1.75 * longestWord(metrics.map((metric) => metric.value));
  const label = 0.75 * longestWord(metrics.map((metric) => metric.label));
  const needed = Math.max(value, label) + 1.75;
  if (needed <= USUAL_WIDTH) return '';
  return ` style="--metric-width: ${Math.min(needed, MAX_WIDTH).toFixed(1)}em"`;
}

function renderMetricItem({ label, value, delta, note, status }: Metric): string {
  return (
    `<article class="mdx-metric-item is-${status}">` +
    textElement('span', 'mdx-metric-label', label) +
    textElement('strong', '', value) +
    textElement('span', 'mdx-metric-delta', delta) +
    textElement('p', '', note) +
    '</article>'
  );
}

export function renderMetricGrid(
  body: string,
  attributes: MdxLiteAttributes,
  translate: MdxTranslator,
): string {
  const rows = extractRows(body);
  if (rows.length === 0) {
    throw new Error('MetricGrid requires CSV, JSON, or a Markdown table.');
  }
  const metrics = rows
    .slice(0, MAX_ITEMS)
    .map(metricOf)
    .filter(({ label, value }) => label !== '' || value !== '');
  return (
    '<section class="mdx-component mdx-metric-grid" data-mdx-component="MetricGrid">' +
    textElement('h3', 'mdx-component-title', attributes.title) +
    `<div class="mdx-metric-grid-items"${widthAttribute(metrics)}>${metrics.map(renderMetricItem).join('')}</div>` +
    `${restNote(rows.length > MAX_ITEMS, translate)}</section>`
  );
}
