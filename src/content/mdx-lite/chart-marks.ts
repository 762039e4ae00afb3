import type { ChartLayout } from './chart-layout.js';
import { type MarkValue, renderMarkValues } from './chart-mark-values.js';
import { PLOT } from './chart-measures.js';
import type { ChartModel, ChartSeries } from './chart-model.js';
import { chartTooltipAttributes } from './chart-tooltips.js';
import { coordinate, svgElement } from './svg-element.js';

interface Marks {
  readonly shapes: readonly string[];
  readonly numbers: readonly MarkValue[];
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

function renderBars(
  series: readonly ChartSeries[],
  { columns, bandWidth, axes }: ChartLayout,
  { share, minWidth, maxWidth, gap, radius }: BarStyle,
): Marks {
  const slot = clamp((share * bandWidth) / series.length, minWidth, maxWidth);
  const width = Math.max(1, slot - gap);
  const shapes: string[] = [];
  const numbers: MarkValue[] = [];
  for (const [order, { values, color, axis }] of series.entries()) {
    const { y } = axes[axis];
    for (const [index, column] of columns.entries()) {
      const value = values[index];
      if (value === undefined) continue;
      const left = column.x + (order - series.length / 2) * slot;
      const [top, bottom] = [y(Math.max(0, value)), y(Math.min(0, value))];
      shapes.push(
        svgElement('rect', {
          x: coordinate(left),
          y: coordinate(top),
          width: coordinate(width),
          height: coordinate(Math.max(1, bottom - top)),
          rx: radius,
          fill: color,
          ...chartTooltipAttributes(column, index, 'mark'),
        }),
      );
      numbers.push({
        column: index,
        value,
        color,
        x: left + width / 2,
        y: y(value),
        heights: [value >= 0 ? Math.max(60, top - 8) : Math.min(290, bottom + 16)],
        bar: { width, top, bottom },
      });
    }
  }
  return { shapes, numbers };
}

function renderStackedBars(
  series: readonly ChartSeries[],
  { columns, bandWidth, axes }: ChartLayout,
): Marks {
  const width = clamp(0.46 * bandWidth, 18, 48);
  const { y } = axes.left;
  const shapes: string[] = [];
  const numbers: MarkValue[] = [];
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
      const middle = top + height / 2;
      numbers.push({
        column: index,
        value,
        color: '#f8fafc',
        x: column.x,
        y: middle,
        heights: [middle + 4],
        bar: { width, top, bottom },
        isInsideBar: true,
      });
    }
  }
  return { shapes, numbers };
}

const ABOVE = -10;
const BELOW = 18;

/** Numbers of neighbouring lines go above and below their points by turns, where they have room. */
function numberOffsets(order: number): readonly number[] {
  const distance = 12 * Math.floor(order / 2);
  return [order % 2 === 0 ? ABOVE - distance : BELOW + distance, ABOVE, BELOW];
}

function renderLineSeries(series: readonly ChartSeries[], { columns, axes }: ChartLayout): Marks {
  const lines: string[] = [];
  const points: string[] = [];
  const numbers: MarkValue[] = [];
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
      const heights = numberOffsets(order).map((offset) =>
        clamp(y + offset, PLOT.top + 14, PLOT.bottom - 8),
      );
      numbers.push({ column: index, value, color, x: column.x, y, heights });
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
  return { shapes: [...lines, ...points], numbers };
}

function marksOf({ type, series }: ChartModel, layout: ChartLayout): Marks[] {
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

/** The numbers lie over all shapes. */
export function renderChartMarks(model: ChartModel, layout: ChartLayout): string {
  const marks = marksOf(model, layout);
  const numbers = model.showsValues ? marks.flatMap((layer) => layer.numbers) : [];
  return marks.flatMap(({ shapes }) => shapes).join('') + renderMarkValues(numbers, layout);
}
