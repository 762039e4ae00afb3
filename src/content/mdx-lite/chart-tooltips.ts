// What the page's tooltip reads and moves.
import type { ChartColumn, ChartLayout } from './chart-layout.js';
import { PLOT } from './chart-measures.js';
import { coordinate, svgElement } from './svg-element.js';

/** A mark is also lit while its column is. */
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

/** The line that the page moves to the column under the pointer. */
export function renderChartActiveGuide(): string {
  return svgElement('line', {
    class: 'mdx-chart-active-guide',
    x1: PLOT.left,
    y1: PLOT.top,
    x2: PLOT.left,
    y2: PLOT.bottom,
    'aria-hidden': 'true',
  });
}

/** Invisible regions that share the plot between the columns. */
export function renderChartTooltipRegions({ columns, plotRight }: ChartLayout): string {
  const regions = columns.map((column, index) => {
    const [before, after] = [columns[index - 1], columns[index + 1]];
    const left = before ? (before.x + column.x) / 2 : PLOT.left;
    const right = after ? (column.x + after.x) / 2 : plotRight;
    return svgElement('rect', {
      class: 'mdx-chart-x-hit-target',
      x: coordinate(left),
      y: PLOT.top,
      width: coordinate(right - left),
      height: PLOT.height,
      fill: 'transparent',
      'pointer-events': 'all',
      'data-chart-x-position': coordinate(column.x),
      ...chartTooltipAttributes(column, index, 'target'),
      'aria-hidden': 'true',
    });
  });
  return regions.join('');
}
