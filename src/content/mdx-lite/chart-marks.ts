import { chartTooltipAttributes, PLOT, type ChartLayout } from './chart-layout.js';
import type { ChartModel, ChartSeries } from './chart-model.js';
import { formatNumber } from './chart-scale.js';
import { coordinate, svgElement } from './svg-element.js';

/** One layer of a chart; its labels lie over all its shapes. */
interface MarkLayer {
  readonly shapes: readonly string[];
  readonly labels: readonly string[];
}

interface BarStyle {
  /** The share of a column's width that all its bars fill together. */
  readonly share: number;
  readonly minWidth: number;
  readonly maxWidth: number;
  readonly gap: number;
  readonly radius: number;
}

const SINGLE_BARS: BarStyle = { share: 0.42, minWidth: 12, maxWidth: 36, gap: 0, radius: 3 };
const GROUPED_BARS: BarStyle = { share: 0.62, minWidth: 6, maxWidth: 18, gap: 2, radius: 0 };
const COMBO_BARS: BarStyle = { share: 0.54, minWidth: 8, maxWidth: 30, gap: 2, radius: 3 };

const clamp = (value: number, low: number, high: number): number =>
  Math.max(low, Math.min(high, value));

function chartValueLabel(
  x: number,
  y: number,
  value: number,
  color: string,
  inside = false,
): string {
  return svgElement(
    'text',
    {
      class: `mdx-chart-value-label${inside ? ' is-inside-bar' : ''}`,
      x: coordinate(x),
      y: coordinate(y),
      'text-anchor': 'middle',
      'font-size': 11,
      'font-weight': 650,
      fill: color,
    },
    formatNumber(value),
  );
}

function renderBars(
  series: readonly ChartSeries[],
  { columns, bandWidth, axes }: ChartLayout,
  { share, minWidth, maxWidth, gap, radius }: BarStyle,
): MarkLayer {
  const slot = clamp((share * bandWidth) / series.length, minWidth, maxWidth);
  const width = Math.max(1, slot - gap);
  const shapes: string[] = [];
  const labels: string[] = [];
  for (const [order, { values, color, axis }] of series.entries()) {
    const { y } = axes[axis];
    for (const [index, column] of columns.entries()) {
      const value = values[index];
      if (value === undefined) continue;
      const left = column.x + (order - series.length / 2) * slot;
      shapes.push(
        svgElement('rect', {
          x: coordinate(left),
          y: coordinate(y(Math.max(0, value))),
          width: coordinate(width),
          height: coordinate(Math.max(1, Math.abs(y(value) - y(0)))),
          rx: radius,
          fill: color,
          ...chartTooltipAttributes(column, index, 'mark'),
        }),
      );
      const labelY = value >= 0 ? Math.max(60, y(value) - 8) : Math.min(290, y(value) + 16);
      labels.push(chartValueLabel(left + width / 2, labelY, value, color));
    }
  }
  return { shapes, labels };
}

function renderStackedBars(
  series: readonly ChartSeries[],
  { columns, bandWidth, axes }: ChartLayout,
): MarkLayer {
  const width = clamp(0.46 * bandWidth, 18, 48);
  const { y } = axes.left;
  const shapes: string[] = [];
  const labels: string[] = [];
  for (const [index, column] of columns.entries()) {
    let total = 0;
    for (const { values, color } of series) {
      const value = values[index] ?? 0;
      if (value <= 0) continue;
      const bottom = y(total);
      total += value;
      const top = y(total);
      const height = Math.max(1, bottom - top);
      shapes.push(
        svgElement('rect', {
          x: coordinate(column.x - width / 2),
          y: coordinate(top),
          width: coordinate(width),
          height: coordinate(height),
          fill: color,
          ...chartTooltipAttributes(column, index, 'mark'),
        }),
      );
      labels.push(chartValueLabel(column.x, top + height / 2 + 4, value, '#f8fafc', true));
    }
  }
  return { shapes, labels };
}

/** Labels of neighbouring lines go above and below their points by turns. */
function lineLabelOffset(order: number): number {
  const distance = 12 * Math.floor(order / 2);
  return order % 2 === 0 ? -10 - distance : 18 + distance;
}

function renderLineSeries(
  series: readonly ChartSeries[],
  { columns, axes }: ChartLayout,
): MarkLayer {
  const lines: string[] = [];
  const points: string[] = [];
  const labels: string[] = [];
  for (const [order, { values, color, axis }] of series.entries()) {
    const path: string[] = [];
    for (const [index, column] of columns.entries()) {
      const value = values[index];
      if (value === undefined) continue;
      const y = axes[axis].y(value);
      const center = { cx: coordinate(column.x), cy: coordinate(y) };
      path.push(`${center.cx},${center.cy}`);
      points.push(
        svgElement('circle', {
          class: 'mdx-chart-point',
          ...center,
          r: 3,
          stroke: color,
          'stroke-width': 2,
          ...chartTooltipAttributes(column, index, 'mark'),
        }),
        svgElement('circle', {
          class: 'mdx-chart-hit-target',
          ...center,
          r: 9,
          fill: 'transparent',
          stroke: 'transparent',
          ...chartTooltipAttributes(column, index, 'target'),
        }),
      );
      const labelY = clamp(y + lineLabelOffset(order), PLOT.top + 14, PLOT.bottom - 8);
      labels.push(chartValueLabel(column.x, labelY, value, color));
    }
    lines.push(
      svgElement('polyline', {
        points: path.join(' '),
        fill: 'none',
        stroke: color,
        'stroke-width': 2.4,
        'stroke-linecap': 'round',
        'stroke-linejoin': 'round',
      }),
    );
  }
  return { shapes: [...lines, ...points], labels };
}

function markLayers({ type, series }: ChartModel, layout: ChartLayout): MarkLayer[] {
  switch (type) {
    case 'line':
      return [renderLineSeries(series, layout)];
    case 'bar':
      return [renderBars(series.slice(0, 1), layout, SINGLE_BARS)];
    case 'grouped-bar':
      return [renderBars(series, layout, GROUPED_BARS)];
    case 'stacked-bar':
      return [renderStackedBars(series, layout)];
    case 'combo':
    case 'combo-dual-axis': {
      const ofRole = (role: ChartSeries['role']) => series.filter((each) => each.role === role);
      return [
        renderBars(ofRole('bar'), layout, COMBO_BARS),
        renderLineSeries(ofRole('line'), layout),
      ];
    }
  }
}

export function renderChartMarks(model: ChartModel, layout: ChartLayout): string {
  return markLayers(model, layout)
    .flatMap(({ shapes, labels }) => (model.showsValues ? [...shapes, ...labels] : shapes))
    .join('');
}
