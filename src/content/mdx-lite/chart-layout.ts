import { arrangeLegend, LAST_LEGEND_ROW, type LegendEntry } from './chart-legend.js';
import { HEIGHT, PLOT, WIDTH } from './chart-measures.js';
import type { ChartModel, ChartSeries } from './chart-model.js';
import { roundTo } from './chart-scale.js';
import { arrangeValueAxis, type ValueAxis } from './chart-value-axis.js';
import { arrangeXAxis, type XTick } from './chart-x-axis.js';
import type { MdxTranslator } from './messages.js';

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
  readonly axes: Readonly<Record<ChartSeries['axis'], ValueAxis>>;
  readonly xAxis: readonly XTick[];
  readonly legend: readonly LegendEntry[];
  readonly edges: ChartEdges;
}

/** How far the drawing reaches. */
type ChartEdges = Readonly<Record<'left' | 'right' | 'top' | 'bottom', number>>;

function tooltipOf({ series, labels, unit: chartUnit }: ChartModel, index: number): string {
  const readings = series.flatMap(({ label, values, unit }) => {
    const value = values[index];
    if (value === undefined) return [];
    const name = unit || chartUnit;
    const suffix = name === '' || name === '%' ? name : ` ${name}`;
    return [`${label}: ${roundTo(2, value)}${suffix}`];
  });
  return [labels[index] ?? '', ...readings].filter((line) => line !== '').join('\\n');
}

/** As far as all texts do around the plot; those in it stay between them. */
function edgesAround({
  plotRight,
  axes: { left, right },
  xAxis,
  legend,
}: Omit<ChartLayout, 'edges'>): ChartEdges {
  const labels = xAxis.flatMap(({ label }) => label ?? []);
  const legendTop = (legend[0]?.y ?? LAST_LEGEND_ROW) - LAST_LEGEND_ROW;
  const tops = [left, right].map(({ unit }) => unit?.top ?? 0);
  return {
    left: Math.floor(Math.min(0, PLOT.left - left.reach, ...labels.map((label) => label.left - 1))),
    right: Math.ceil(
      Math.max(WIDTH, plotRight + right.reach, ...labels.map((label) => label.right + 1)),
    ),
    top: Math.floor(Math.min(0, legendTop, ...tops)),
    bottom: Math.max(HEIGHT, ...labels.map(({ y }) => y + 4)),
  };
}

export function layoutChart(model: ChartModel, translate: MdxTranslator): ChartLayout {
  const { type, labels } = model;
  const plotRight = WIDTH - (type === 'combo-dual-axis' ? 58 : 26);
  const plotWidth = plotRight - PLOT.left;
  const bandWidth = plotWidth / labels.length;
  const reachesEdges = type === 'line' && labels.length > 1;
  const columns = labels.map((label, index) => ({
    x:
      PLOT.left +
      (reachesEdges ? (plotWidth * index) / (labels.length - 1) : bandWidth * (index + 0.5)),
    label,
    tooltip: tooltipOf(model, index),
  }));
  const layout = {
    plotRight,
    bandWidth,
    columns,
    axes: {
      left: arrangeValueAxis(model, 'left', translate),
      right: arrangeValueAxis(model, 'right', translate),
    },
    xAxis: arrangeXAxis(columns, model.highlights),
    legend: arrangeLegend(model.series),
  };
  return { ...layout, edges: edgesAround(layout) };
}
