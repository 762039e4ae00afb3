// One of the two axes that values are read from, with its numbers and its unit.
import { escapeText } from '../html-escape.js';
import { fittingText, NAME_SIZE, NUMBER_SIZE, PLOT, textWidth } from './chart-measures.js';
import type { ChartModel, ChartSeries } from './chart-model.js';
import { formatAxisTick, ticks, valueRange } from './chart-scale.js';
import type { MdxTranslator } from './messages.js';
import { coordinate, svgElement } from './svg-element.js';

/** Between an axis and its numbers. */
export const NUMBER_GAP = 8;
const LONGEST_UNIT = 440;
/** Of its letters above the line that they stand on. */
const NAME_HEIGHT = 13;

/** A text along the axis. */
interface AxisUnit {
  readonly text: string;
  readonly distance: number;
  /** Of its middle. */
  readonly y: number;
  readonly top: number;
}

export interface ValueAxis {
  /** None where the axis is not drawn. */
  readonly ticks: readonly { readonly y: number; readonly label: string }[];
  /** Where 0 stands when values lie on both sides of it, else the bottom of the plot. */
  readonly baseline: number;
  readonly y: (value: number) => number;
  readonly unit: AxisUnit | null;
  /** How far away its numbers end, and all that is written beside it. */
  readonly numberReach: number;
  readonly reach: number;
}

/** The values that decide how far an axis reaches. */
function axisValues({ type, series, labels }: ChartModel, side: ChartSeries['axis']): number[] {
  if (type === 'stacked-bar') {
    return labels.map((_, index) =>
      series.reduce((total, { values }) => total + Math.max(0, values[index] ?? 0), 0),
    );
  }
  return (type === 'bar' ? series.slice(0, 1) : series)
    .filter(({ axis }) => axis === side)
    .flatMap(({ values }) => values.filter((value) => value !== undefined));
}

/** Beside the middle of the plot; a long one reaches up, where nothing else stands. */
function arrangeUnit(caption: string, numberReach: number): AxisUnit {
  const text = fittingText(caption, NAME_SIZE, LONGEST_UNIT);
  const length = textWidth(text, NAME_SIZE);
  const y = Math.min(PLOT.top + PLOT.height / 2, PLOT.bottom + 24 - length / 2);
  return { text, distance: Math.max(40, numberReach + 5), y, top: y - length / 2 };
}

export function arrangeValueAxis(
  model: ChartModel,
  side: ChartSeries['axis'],
  translate: MdxTranslator,
): ValueAxis {
  const range = valueRange(axisValues(model, side));
  const { min, max, step } = range;
  const y = (value: number): number => PLOT.top + ((max - value) * PLOT.height) / (max - min || 1);
  const isDrawn = side === 'left' || model.type === 'combo-dual-axis';
  const shown = (isDrawn ? ticks(range) : []).map((tick) => ({
    y: y(tick),
    label: formatAxisTick(tick, step),
  }));
  const widths = shown.map(({ label }) => textWidth(label, NUMBER_SIZE));
  const numberReach = NUMBER_GAP + Math.ceil(Math.max(0, ...widths));
  const name = side === 'left' ? model.unit : model.rightUnit;
  const unit =
    isDrawn && name ? arrangeUnit(translate('chart.unit', { unit: name }), numberReach) : null;
  return {
    ticks: shown,
    baseline: min < 0 && max > 0 ? y(0) : PLOT.bottom,
    y,
    unit,
    numberReach,
    reach: unit ? unit.distance + NAME_HEIGHT : numberReach,
  };
}

export function renderGrid({ ticks: shown }: ValueAxis, plotRight: number): string {
  const lines = shown.map(({ y, label }) => {
    const line = svgElement('line', {
      class: 'mdx-chart-grid-line',
      x1: PLOT.left,
      y1: coordinate(y),
      x2: plotRight,
      y2: coordinate(y),
    });
    const number = svgElement(
      'text',
      {
        class: 'mdx-chart-y-label',
        x: PLOT.left - NUMBER_GAP,
        y: coordinate(y + 4),
        'text-anchor': 'end',
        'font-size': 11,
      },
      label,
    );
    return line + number;
  });
  return lines.join('');
}

export function renderRightAxis({ ticks: shown }: ValueAxis, plotRight: number): string {
  if (shown.length === 0) return '';
  const labels = shown.map(({ y, label }) =>
    svgElement(
      'text',
      {
        class: 'mdx-chart-y-label mdx-chart-right-y-label',
        x: plotRight + NUMBER_GAP,
        y: coordinate(y + 4),
        'text-anchor': 'start',
        'font-size': 11,
      },
      label,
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

export function renderUnit({ unit }: ValueAxis, side: 'left' | 'right', plotRight: number): string {
  if (!unit) return '';
  const { text, distance, y } = unit;
  const [x, angle] = side === 'left' ? [PLOT.left - distance, -90] : [plotRight + distance, 90];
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
