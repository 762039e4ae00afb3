// The ticks below the plot, and which columns have their names there.
import { escapeText } from '../html-escape.js';
import { BOLD, fittingText, NUMBER_SIZE, PLOT, textWidth, WIDTH } from './chart-measures.js';
import { coordinate, svgElement } from './svg-element.js';

/** Between two labels. */
const GAP = 6;
/** So much of a long name is shown also where its column is narrower. */
const LEAST_ROOM = 160;
/** Of highlighted labels that find no room among the others. */
const ROW_HEIGHT = 20;

interface XLabel {
  readonly text: string;
  readonly isHighlighted: boolean;
  readonly left: number;
  readonly right: number;
  readonly y: number;
}

export interface XTick {
  readonly x: number;
  /** Where many columns stand close, most have none. */
  readonly label: XLabel | undefined;
}

/** Those that fit side by side; the first and the last always do. */
function labelsOfFirstRow(labels: readonly XLabel[]): ReadonlySet<XLabel> {
  const [first, last] = [labels[0], labels.at(-1)];
  if (!first || !last) return new Set();
  const row = new Set([first]);
  let previous = first;
  for (const label of labels.slice(1, -1)) {
    if (label.left < previous.right + GAP || label.right + GAP > last.left) continue;
    row.add(label);
    previous = label;
  }
  return row.add(last);
}

export function arrangeXAxis(
  columns: readonly { readonly x: number; readonly label: string }[],
  highlights: ReadonlySet<string>,
): XTick[] {
  const distance = (columns[1]?.x ?? WIDTH) - (columns[0]?.x ?? 0);
  const labels = columns.map(({ x, label }): XLabel => {
    const isHighlighted = highlights.has(label);
    const size = NUMBER_SIZE * (isHighlighted ? BOLD : 1);
    const room = Math.min(distance, 2 * x, 2 * (WIDTH - x)) - GAP;
    const text = fittingText(label, size, Math.max(LEAST_ROOM, room));
    const reach = Math.max(isHighlighted ? 36 : 12, textWidth(text, size)) / 2;
    return { text, isHighlighted, left: x - reach, right: x + reach, y: PLOT.bottom + 40 };
  });
  const firstRow = labelsOfFirstRow(labels);
  const ends: number[] = [];
  const place = (label: XLabel): XLabel | undefined => {
    if (firstRow.has(label)) return label;
    if (!label.isHighlighted) return undefined;
    const free = ends.findIndex((end) => end + GAP <= label.left);
    const row = free < 0 ? ends.length : free;
    ends[row] = label.right;
    return { ...label, y: label.y + (row + 1) * ROW_HEIGHT };
  };
  return labels.map((label) => ({ x: (label.left + label.right) / 2, label: place(label) }));
}

function renderLabel(x: number, { text, isHighlighted, left, right, y }: XLabel): string {
  const background = svgElement('rect', {
    class: 'mdx-chart-highlight-bg',
    x: coordinate(left),
    y: y - 14,
    width: coordinate(right - left),
    height: 18,
  });
  const name = svgElement(
    'text',
    {
      class: `mdx-chart-x-label${isHighlighted ? ' mdx-chart-highlight-label' : ''}`,
      x: coordinate(x),
      y,
      'text-anchor': 'middle',
      'font-size': 12,
      'font-weight': isHighlighted ? 760 : 560,
    },
    escapeText(text),
  );
  return (isHighlighted ? background : '') + name;
}

export function renderXAxis(ticks: readonly XTick[], top: number): string {
  return ticks
    .map(({ x, label }) => {
      const tick = svgElement('line', {
        class: `mdx-chart-x-tick is-${label ? 'major' : 'minor'}`,
        x1: coordinate(x),
        y1: coordinate(top),
        x2: coordinate(x),
        y2: coordinate(top + (label ? 10 : 5)),
      });
      return tick + (label ? renderLabel(x, label) : '');
    })
    .join('');
}
