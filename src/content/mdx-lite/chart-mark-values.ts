import type { ChartLayout } from './chart-layout.js';
import { BOLD, NUMBER_SIZE, PLOT, textWidth } from './chart-measures.js';
import { formatNumber } from './chart-scale.js';
import { NUMBER_GAP } from './chart-value-axis.js';
import { coordinate, svgElement } from './svg-element.js';

/** Between numbers above each other, and beside each other. */
const LINE_HEIGHT = 12;
const GAP = 1;

interface Point {
  readonly x: number;
  readonly y: number;
}

/** What a mark stands for, and where the mark shows it. */
export interface MarkValue extends Point {
  readonly column: number;
  readonly value: number;
  readonly color: string;
  /** Heights for its number, the best one first. */
  readonly heights: readonly number[];
  /** The part of a bar that the number stands in. */
  readonly bar?: { readonly width: number; readonly height: number };
}

/** A number, by the middle of the line that it stands on. */
interface Place extends Point {
  readonly width: number;
}

function overlap(a: Place, b: Place): boolean {
  return Math.abs(a.y - b.y) < LINE_HEIGHT && Math.abs(a.x - b.x) < (a.width + b.width) / 2 + GAP;
}

function distance({ x, y }: Place, mark: Point): number {
  return Math.hypot(x - mark.x, y - 4 - mark.y);
}

/** Where the numbers of the axes stand. */
function axisPlaces({ axes: { left, right }, plotRight }: ChartLayout): Place[] {
  const places = (from: number, { ticks, numberReach }: typeof left, side: 1 | -1) => {
    const width = numberReach - NUMBER_GAP;
    return ticks.map(({ y }) => ({ x: from + side * (NUMBER_GAP + width / 2), y: y + 4, width }));
  };
  return [...places(PLOT.left, left, -1), ...places(plotRight, right, 1)];
}

/**
 * Writes the values beside their marks. One that would stand on another number, or nearer to the mark of
 * another value, is left out: the tooltip has it.
 */
export function renderMarkValues(values: readonly MarkValue[], layout: ChartLayout): string {
  const { plotRight, edges } = layout;
  const marksByColumn = layout.columns.map((): Point[] => []);
  for (const mark of values) marksByColumn[mark.column]?.push(mark);
  const taken = axisPlaces(layout);

  const labels = values.map((mark) => {
    const text = formatNumber(mark.value);
    const width = textWidth(text, NUMBER_SIZE * BOLD);
    // White digits need their part of the bar behind them.
    if (mark.bar && (width > mark.bar.width + 4 || mark.bar.height < 8)) return '';
    // Beside an axis there may be room only towards the middle.
    const beside = Math.min(
      Math.max(mark.x, PLOT.left - NUMBER_GAP + 2 * GAP + width / 2),
      plotRight + NUMBER_GAP - 2 * GAP - width / 2,
    );
    const place = mark.heights
      .flatMap((y) => [mark.x, beside].map((x): Place => ({ x, y, width })))
      .find(
        (candidate) =>
          edges.left <= candidate.x - width / 2 &&
          candidate.x + width / 2 <= edges.right &&
          marksByColumn[mark.column]?.every(
            (other) => distance(candidate, mark) <= distance(candidate, other),
          ) &&
          taken.findLast((other) => overlap(candidate, other)) === undefined,
      );
    if (!place) return '';
    taken.push(place);
    return svgElement(
      'text',
      {
        class: `mdx-chart-value-label${mark.bar ? ' is-inside-bar' : ''}`,
        x: coordinate(place.x),
        y: coordinate(place.y),
        'text-anchor': 'middle',
        'font-size': 11,
        'font-weight': 650,
        fill: mark.color,
      },
      text,
    );
  });
  return labels.join('');
}
