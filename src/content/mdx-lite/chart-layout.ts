import type { ChartModel, ChartSeries } from './chart-model.js';
import { ticks, valueRange } from './chart-scale.js';

export const WIDTH = 880;
export const HEIGHT = 360;

/** The edges that all charts share; the right one makes room for a second axis. */
export const PLOT = { left: 58, top: 46, bottom: 296, height: 250 } as const;

interface ChartAxis {
  readonly ticks: readonly number[];
  readonly step: number;
  /** Where 0 stands when values lie on both sides of it, else the bottom of the plot. */
  readonly baseline: number;
  readonly y: (value: number) => number;
}

export interface ChartColumn {
  readonly x: number;
  readonly label: string;
  /** All values of the column; its lines are joined by a backslash and an "n". */
  readonly tooltip: string;
}

export interface ChartLayout {
  readonly plotRight: number;
  readonly bandWidth: number;
  readonly columns: readonly ChartColumn[];
  readonly axes: Readonly<Record<ChartSeries['axis'], ChartAxis>>;
}

function axisOf(values: Iterable<number>): ChartAxis {
  const range = valueRange(values);
  const { min, max, step } = range;
  const y = (value: number): number => PLOT.top + ((max - value) * PLOT.height) / (max - min || 1);
  return { ticks: ticks(range), step, baseline: min < 0 && max > 0 ? y(0) : PLOT.bottom, y };
}

/** The values that decide how far an axis reaches. */
function axisValues({ type, series, labels }: ChartModel, axis: ChartSeries['axis']): number[] {
  if (type === 'stacked-bar') {
    return labels.map((_, index) =>
      series.reduce((total, { values }) => total + Math.max(0, values[index] ?? 0), 0),
    );
  }
  return (type === 'bar' ? series.slice(0, 1) : series)
    .filter((candidate) => candidate.axis === axis)
    .flatMap(({ values }) => values.filter((value) => value !== undefined));
}

function tooltipOf({ series, labels, unit: chartUnit }: ChartModel, index: number): string {
  const readings = series.flatMap(({ label, values, unit }) => {
    const value = values[index];
    if (value === undefined) return [];
    const name = unit || chartUnit;
    const suffix = name === '' || name === '%' ? name : ` ${name}`;
    return [`${label}: ${Math.round(value * 100) / 100}${suffix}`];
  });
  return [labels[index] ?? '', ...readings].filter((line) => line !== '').join('\\n');
}

export function layoutChart(model: ChartModel): ChartLayout {
  const { type, labels } = model;
  const plotRight = WIDTH - (type === 'combo-dual-axis' ? 58 : 26);
  const plotWidth = plotRight - PLOT.left;
  const bandWidth = plotWidth / labels.length;
  const reachesEdges = type === 'line' && labels.length > 1;
  return {
    plotRight,
    bandWidth,
    columns: labels.map((label, index) => ({
      x:
        PLOT.left +
        (reachesEdges ? (plotWidth * index) / (labels.length - 1) : bandWidth * (index + 0.5)),
      label,
      tooltip: tooltipOf(model, index),
    })),
    axes: { left: axisOf(axisValues(model, 'left')), right: axisOf(axisValues(model, 'right')) },
  };
}

/** What the page's tooltip reads; a mark is also lit while its column is. */
export function chartTooltipAttributes(
  { tooltip }: ChartColumn,
  index: number,
  kind: 'mark' | 'target',
): Readonly<Record<string, string | number>> {
  return {
    'data-chart-x-index': index,
    ...(kind === 'mark' && { 'data-chart-mark': 'true' }),
    'data-chart-tooltip': tooltip,
    'aria-label': tooltip.replaceAll('\\n', ', '),
  };
}
