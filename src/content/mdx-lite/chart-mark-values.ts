import type { ChartLayout } from './chart-layout.js';
import { BOLD, NUMBER_SIZE, PLOT, textWidth } from './chart-measures.js';
import { formatNumber } from './chart-scale.js';
import { NUMBER_GAP } from './chart-value-axis.js';
import { coordinate, svgElement } from './svg-element.js';

/** Between numbers above each other, and beside each other. */
const LINE_HEIGHT = 12;
const GAP = 1;
const DIGIT_HEIGHT = 9;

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
  readonly bar?: { readonly width: number; readonly top: number; readonly bottom: number };
  readonly isInsideBar?: boolean;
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

/** Whether a bar has more than the ends of a number before it. */
function isBehind({ bar, x }: MarkValue, number: Place): boolean {
  if (!bar || Math.abs(x - number.x) > bar.width / 2 + number.width / 4) return false;
  return bar.top < number.y && number.y - DIGIT_HEIGHT < bar.bottom;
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
export function renderMarkValues(marks: readonly MarkValue[], layout: ChartLayout): string {
  const { columns, bandWidth, plotRight, edges } = layout;
  const marksByColumn = columns.map((): MarkValue[] => []);
  for (const mark of marks) marksByColumn[mark.column]?.push(mark);
  const taken = axisPlaces(layout);

  /** Beside an axis there may be room only towards the middle. */
  const placesBeside = ({ x, heights }: MarkValue, width: number): Place[] => {
    const first = PLOT.left - NUMBER_GAP + 2 * GAP + width / 2;
    const last = plotRight + NUMBER_GAP - 2 * GAP - width / 2;
    const inPlot = Math.min(Math.max(x, first), last);
    return heights.flatMap((y) => [
      { x, y, width },
      { x: inPlot, y, width },
    ]);
  };
  const belongsTo = (mark: MarkValue, place: Place): boolean => {
    const others = marksByColumn[mark.column] ?? [];
    return others.every((other) => distance(place, mark) <= distance(place, other));
  };
  const isFree = (place: Place): boolean =>
    edges.left <= place.x - place.width / 2 &&
    place.x + place.width / 2 <= edges.right &&
    taken.findLast((other) => overlap(place, other)) === undefined;
  const isBesideBars = ({ column }: MarkValue, place: Place): boolean => {
    const reach = 1 + Math.ceil(place.width / bandWidth);
    const near = marksByColumn.slice(Math.max(0, column - reach), column + reach + 1);
    return !near.some((others) => others.some((other) => isBehind(other, place)));
  };
  const fitsIntoBar = ({ bar }: MarkValue, { width }: Place): boolean =>
    bar !== undefined && width <= bar.width + 4 && bar.bottom - bar.top >= DIGIT_HEIGHT - 1;

  const numbers = marks.map((mark) => {
    const { value, color, bar, isInsideBar } = mark;
    const text = formatNumber(value);
    const place = placesBeside(mark, textWidth(text, NUMBER_SIZE * BOLD)).find(
      (candidate) =>
        belongsTo(mark, candidate) &&
        isFree(candidate) &&
        (isInsideBar ? fitsIntoBar(mark, candidate) : !bar || isBesideBars(mark, candidate)),
    );
    if (!place) return '';
    taken.push(place);
    return svgElement(
      'text',
      {
        class: `mdx-chart-value-label${isInsideBar ? ' is-inside-bar' : ''}`,
        x: coordinate(place.x),
        y: coordinate(place.y),
        'text-anchor': 'middle',
        'font-size': 11,
        'font-weight': 650,
        fill: color,
      },
      text,
    );
  });
  return numbers.join('');
}
