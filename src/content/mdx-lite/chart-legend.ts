import { escapeText } from '../html-escape.js';
import { fittingText, NAME_SIZE, PLOT, textWidth, WIDTH } from './chart-measures.js';
import type { ChartSeries } from './chart-model.js';
import { svgElement } from './svg-element.js';

/** Where the names of the last row stand; further rows lie above it. */
export const LAST_LEGEND_ROW = 27;
const ROW_HEIGHT = 20;
/** The mark before a name, with the blank between them. */
const MARK_WIDTH = 20;

export interface LegendEntry {
  readonly series: ChartSeries;
  readonly name: string;
  readonly x: number;
  readonly y: number;
}

/** The names of all series, in as many rows as they need. */
export function arrangeLegend(allSeries: readonly ChartSeries[]): LegendEntry[] {
  const rows: Omit<LegendEntry, 'y'>[][] = [[]];
  let x: number = PLOT.left;
  for (const series of allSeries) {
    const name = fittingText(series.label, NAME_SIZE, WIDTH - PLOT.left - MARK_WIDTH);
    const width = MARK_WIDTH + Math.ceil(textWidth(name, NAME_SIZE));
    if (x > PLOT.left && x + width > WIDTH) {
      rows.push([]);
      x = PLOT.left;
    }
    rows.at(-1)?.push({ series, name, x });
    x += Math.max(72, width + 14);
  }
  return rows.flatMap((row, index) => {
    const y = LAST_LEGEND_ROW - (rows.length - 1 - index) * ROW_HEIGHT;
    return row.map((entry) => ({ ...entry, y }));
  });
}

export function renderLegend(entries: readonly LegendEntry[]): string {
  return entries
    .map(({ series: { role, color }, name, x, y }) => {
      const mark =
        role === 'line'
          ? svgElement('line', {
              x1: x,
              y1: y - 2.5,
              x2: x + 15,
              y2: y - 2.5,
              stroke: color,
              'stroke-width': 3,
              'stroke-linecap': 'round',
            })
          : svgElement('rect', { x, y: y - 5, width: 15, height: 5, rx: 2, fill: color });
      const text = svgElement(
        'text',
        { class: 'mdx-chart-legend-label', x: x + MARK_WIDTH, y, 'font-size': 12 },
        escapeText(name),
      );
      return mark + text;
    })
    .join('');
}
