import { escapeText } from '../html-escape.js';
import {
  chartTooltipAttributes,
  PLOT,
  WIDTH,
  type ChartColumn,
  type ChartLayout,
} from './chart-layout.js';
import type { ChartModel } from './chart-model.js';
import { formatAxisTick } from './chart-scale.js';
import { coordinate, svgElement } from './svg-element.js';

export function renderLegend({ series }: ChartModel): string {
  let x: number = PLOT.left;
  const entries = series.map(({ role, color, label }) => {
    const mark =
      role === 'line'
        ? svgElement('line', {
            x1: x,
            y1: 24.5,
            x2: x + 15,
            y2: 24.5,
            stroke: color,
            'stroke-width': 3,
            'stroke-linecap': 'round',
          })
        : svgElement('rect', { x, y: 22, width: 15, height: 5, rx: 2, fill: color });
    const name = svgElement(
      'text',
      { class: 'mdx-chart-legend-label', x: x + 20, y: 27, 'font-size': 12 },
      escapeText(label),
    );
    x += Math.max(72, 13 * label.length + 34);
    return mark + name;
  });
  return entries.join('');
}

export function renderGrid({ plotRight, axes: { left } }: ChartLayout): string {
  const lines = left.ticks.map((tick) => {
    const y = left.y(tick);
    return (
      svgElement('line', {
        class: 'mdx-chart-grid-line',
        x1: PLOT.left,
        y1: coordinate(y),
        x2: plotRight,
        y2: coordinate(y),
      }) +
      svgElement(
        'text',
        {
          class: 'mdx-chart-y-label',
          x: PLOT.left - 8,
          y: coordinate(y + 4),
          'text-anchor': 'end',
          'font-size': 11,
        },
        formatAxisTick(tick, left.step),
      )
    );
  });
  return lines.join('');
}

export function renderRightAxis({ plotRight, axes: { right } }: ChartLayout): string {
  const labels = right.ticks.map((tick) =>
    svgElement(
      'text',
      {
        class: 'mdx-chart-y-label mdx-chart-right-y-label',
        x: plotRight + 8,
        y: coordinate(right.y(tick) + 4),
        'text-anchor': 'start',
        'font-size': 11,
      },
      formatAxisTick(tick, right.step),
    ),
  );
  const line = svgElement('line', {
    class: 'mdx-chart-axis-line',
    x1: plotRight,
    y1: PLOT.top,
    x2: plotRight,
    y2: PLOT.bottom,
  });
  return line + labels.join('');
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

/** The caption of an axis, written along it. */
export function renderUnit(side: 'left' | 'right', text: string): string {
  const [x, angle] = side === 'left' ? [18, -90] : [WIDTH - 18, 90];
  const y = PLOT.top + PLOT.height / 2;
  return svgElement(
    'text',
    {
      class: `mdx-chart-unit-label${side === 'right' ? ' mdx-chart-right-unit-label' : ''}`,
      x,
      y,
      transform: `rotate(${angle} ${x} ${y})`,
      'text-anchor': 'middle',
      'font-size': 12,
      'font-weight': 700,
    },
    escapeText(text),
  );
}

function characterWidth(character: string): number {
  if (/\s/.test(character)) return 4;
  if (character > '\u00FF') return 12;
  if (/[ilI1.,:;|'!]/.test(character)) return 4.5;
  return /[MW@#%&]/.test(character) ? 9 : 7;
}

function estimatedXLabelWidth(label: string): number {
  let width = 0;
  for (const character of label) width += characterWidth(character);
  return Math.max(12, width);
}

/** The columns whose labels fit side by side; the first and the last always show theirs. */
function labelledColumns(columns: readonly ChartColumn[]): ReadonlySet<ChartColumn> {
  const places = columns.map((column) => ({
    column,
    x: column.x,
    reach: estimatedXLabelWidth(column.label) / 2 + 6,
  }));
  type Place = (typeof places)[number];
  const apart = (a: Place, b: Place): boolean => b.x - a.x >= a.reach + b.reach;

  const [first, last] = [places[0], places.at(-1)];
  if (!first || !last) return new Set();
  const labelled = [first];
  let previous = first;
  for (const place of places.slice(1, -1)) {
    if (!apart(previous, place) || !apart(place, last)) continue;
    labelled.push(place);
    previous = place;
  }
  return new Set([...labelled, last].map(({ column }) => column));
}

export function renderXAxis({ highlights }: ChartModel, { columns, axes }: ChartLayout): string {
  const labelled = labelledColumns(columns);
  const top = axes.left.baseline;
  const labels = columns.map((column) => {
    const { x, label } = column;
    const highlighted = highlights.has(label);
    const major = highlighted || labelled.has(column);
    const tick = svgElement('line', {
      class: `mdx-chart-x-tick is-${major ? 'major' : 'minor'}`,
      x1: coordinate(x),
      y1: coordinate(top),
      x2: coordinate(x),
      y2: coordinate(top + (major ? 10 : 5)),
    });
    if (!major) return tick;
    const width = Math.max(36, 7 * label.length);
    const background = svgElement('rect', {
      class: 'mdx-chart-highlight-bg',
      x: coordinate(x - width / 2),
      y: PLOT.bottom + 26,
      width,
      height: 18,
    });
    const text = svgElement(
      'text',
      {
        class: `mdx-chart-x-label${highlighted ? ' mdx-chart-highlight-label' : ''}`,
        x: coordinate(x),
        y: PLOT.bottom + 40,
        'text-anchor': 'middle',
        'font-size': 12,
        'font-weight': highlighted ? 760 : 560,
      },
      escapeText(label),
    );
    return tick + (highlighted ? background : '') + text;
  });
  return labels.join('');
}

/** Invisible regions that share the plot between the columns, for the page's tooltip. */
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
