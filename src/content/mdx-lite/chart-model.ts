import { readNumber } from '../number-text.js';
import { truncateText } from '../truncate-text.js';
import { MAX_LABEL_LENGTH, MAX_SERIES, maxChartRows } from './bounds.js';
import { listAttribute, type Cell, type Row } from './rows.js';
import type { MdxLiteAttributes } from './syntax.js';

export const CHART_TYPES = [
  'line',
  'bar',
  'grouped-bar',
  'stacked-bar',
  'combo',
  'combo-dual-axis',
] as const;

type ChartType = (typeof CHART_TYPES)[number];

/** The page's `charts.css` finds them by their values, to show them lighter on dark ground. */
const CHART_COLORS = ['#2563eb', '#dc2626', '#16a34a', '#d97706', '#7c3aed', '#0891b2'] as const;
const COLOR = /^#(?:[0-9a-f]{3,4}|[0-9a-f]{6}|[0-9a-f]{8})$/i;

export interface ChartSeries {
  readonly key: string;
  readonly label: string;
  readonly color: string;
  /** One per row; rows without a number leave a gap. */
  readonly values: readonly (number | undefined)[];
  readonly role: 'bar' | 'line';
  readonly axis: 'left' | 'right';
  readonly unit: string;
}

export interface ChartModel {
  readonly type: ChartType;
  readonly title: string;
  /** The x labels, one per row. */
  readonly labels: readonly string[];
  readonly highlights: ReadonlySet<string>;
  readonly series: readonly ChartSeries[];
  /** Of the left axis, or of the only one. */
  readonly unit: string;
  readonly rightUnit: string;
  readonly showsValues: boolean;
  /** Whether it has all rows and all series. */
  readonly isWhole: boolean;
}

/** The field lists of a chart, each under the first of its names that the author used. */
export function chartFieldLists(attributes: MdxLiteAttributes) {
  const list = (...names: string[]): string[] =>
    listAttribute(names.map((name) => attributes[name]).find((value) => value));
  return {
    series: list('series', 'y'),
    bars: list('bars', 'bar'),
    lines: list('lines', 'line'),
    left: list('leftSeries', 'left', 'leftAxis', 'leftY'),
    right: list('rightSeries', 'right', 'rightAxis', 'rightY'),
  };
}

type FieldLists = ReturnType<typeof chartFieldLists>;

/** Commas and blanks that group digits. The one in "3,5" or "0,125" stands for a point. */
const GROUPED = /^[+-]?[1-9]\d{0,2}(?:[,\s]\d{2,3})*[,\s]\d{3}(?![\d,])/;

function toNumber(cell: Cell | undefined): number | undefined {
  const value = cell?.value;
  if (typeof value !== 'string') return readNumber(value);
  // Spreadsheets and typesetters write a minus of its own.
  const text = value.trim().replace(/^−/, '-');
  return readNumber(GROUPED.test(text) ? text.replace(/[,\s]/g, '') : text);
}

/** All fields but the x one that some list names. */
function namedFields(x: string, lists: FieldLists): readonly string[] {
  const names = new Set(Object.values(lists).flat());
  names.delete(x);
  return [...names];
}

function chartTypeFromAttributes({ type }: MdxLiteAttributes, seriesCount: number): ChartType {
  const name = type?.trim().toLowerCase();
  return CHART_TYPES.find((known) => known === name) ?? (seriesCount > 1 ? 'line' : 'bar');
}

/** Which series are drawn as lines; without any list a combo draws its first series as bars. */
function lineKeys(type: ChartType, keys: readonly string[], { bars, lines }: FieldLists): string[] {
  if (type === 'line') return [...keys];
  if (!type.startsWith('combo')) return [];
  if (bars.length === 0 && lines.length === 0) return keys.slice(1);
  return lines.filter((key) => !bars.includes(key));
}

function assertComboSeries(type: ChartType, series: readonly ChartSeries[]): void {
  if (!type.startsWith('combo')) return;
  if (new Set(series.map(({ role }) => role)).size < 2) {
    throw new Error(`${type} charts require at least one bar series and one line series.`);
  }
  if (type === 'combo-dual-axis' && !series.some(({ axis }) => axis === 'right')) {
    throw new Error('combo-dual-axis charts require at least one right-axis series.');
  }
}

export function buildChartModel(
  allRows: readonly Row[],
  attributes: MdxLiteAttributes,
): ChartModel {
  const [firstRow] = allRows;
  if (!firstRow) throw new Error('Chart requires CSV or JSON rows.');
  const x = attributes.x || firstRow.keys().next().value;
  const lists = chartFieldLists(attributes);
  const fields = x === undefined ? [] : namedFields(x, lists);
  const keys = fields
    .slice(0, MAX_SERIES)
    .filter((key) => allRows.some((row) => toNumber(row.get(key)) !== undefined));
  if (x === undefined || keys.length === 0) {
    throw new Error('Chart requires x and numeric series fields.');
  }

  const rows = allRows.slice(0, maxChartRows(keys.length));
  const type = chartTypeFromAttributes(attributes, keys.length);
  const dualAxis = type === 'combo-dual-axis';
  const unit = (dualAxis && attributes.leftUnit) || attributes.unit || '';
  const rightUnit = attributes.rightUnit ?? '';
  const drawnAsLines = new Set(lineKeys(type, keys, lists));
  const onTheRight = new Set(lists.right.length > 0 ? lists.right : drawnAsLines);
  const series = keys.map((key, index): ChartSeries => {
    const color = attributes[`${key}Color`]?.trim() ?? '';
    const axis = dualAxis && onTheRight.has(key) && !lists.left.includes(key) ? 'right' : 'left';
    return {
      key,
      label: truncateText(attributes[`${key}Label`] || key, MAX_LABEL_LENGTH),
      color: COLOR.test(color) ? color : (CHART_COLORS[index % CHART_COLORS.length] ?? ''),
      values: rows.map((row) => toNumber(row.get(key))),
      role: drawnAsLines.has(key) ? 'line' : 'bar',
      axis,
      unit: axis === 'right' ? rightUnit : unit,
    };
  });
  assertComboSeries(type, series);

  return {
    type,
    title: attributes.title || 'Chart',
    labels: rows.map((row) => truncateText(row.get(x)?.text ?? '', MAX_LABEL_LENGTH)),
    highlights: new Set(listAttribute(attributes.highlight)),
    series,
    unit,
    rightUnit,
    showsValues: !/^(0|false|hide|hidden|no|none|off)$/i.test((attributes.labels ?? '').trim()),
    isWhole: rows.length === allRows.length && fields.length <= MAX_SERIES,
  };
}
