import {
  columnLayout,
  expandColumnsToWidth,
  keepWordsWhole,
  type TableColumnLayout,
} from './column-layout.js';

/** The measurements of one rendered table. */
export interface TableShape {
  /** The number of body rows. */
  readonly rows: number;
  readonly columns: number;
  readonly columnNames: readonly string[];
  /** The texts of each column, its header first. */
  readonly cellsByColumn: readonly (readonly string[])[];
  readonly cells: readonly string[];
}

export interface TableLayout {
  readonly mode: 'fit' | 'wrap' | 'scroll';
  readonly preferredWidth: number;
  readonly minWidth: number;
  readonly columns: readonly TableColumnLayout[];
}

interface TableLayoutInput {
  readonly columns?: number | readonly string[];
  readonly columnNames?: readonly string[];
  readonly cellsByColumn?: readonly (readonly string[])[];
}

/** Of a document beside its outline in a window of 1,100 pixels. */
const NARROW_PANE_WIDTH = 490;

const MIN_READABLE_WIDTHS = [0, 240, 360, 500, 560, 640, 720, 820];

function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value));
}

function sumOf(values: readonly number[]): number {
  return values.reduce((sum, value) => sum + value, 0);
}

function readableTableWidth(measuredWidth: number, columnCount: number): number {
  const breathingRoom = clamp(Math.round(0.12 * measuredWidth + 14 * columnCount), 64, 72);
  const minimum = MIN_READABLE_WIDTHS[columnCount] ?? 0;
  return clamp(Math.max(measuredWidth + breathingRoom, minimum), 160, 2400);
}

function namesOf({
  columns,
  columnNames = [],
  cellsByColumn = [],
}: TableLayoutInput): readonly string[] {
  if (columnNames.length > 0) return columnNames;
  if (typeof columns === 'object' && columns.length > 0) return columns;
  return cellsByColumn.map((_cells, index) => `Column ${index + 1}`);
}

export function tableLayoutAttributes(input: TableLayoutInput): TableLayout {
  const columns = namesOf(input).map((name, index) =>
    columnLayout(name, input.cellsByColumn?.[index] ?? []),
  );
  const measuredWidth = clamp(sumOf(columns.map((column) => column.width)), 160, 2400);
  const minWidth = sumOf(columns.map((column) => column.minWidth));
  const scrolls =
    columns.length >= 8 ||
    minWidth > 920 ||
    (measuredWidth > 760 && columns.some((column) => column.kind === 'hardToken'));
  const preferredWidth = scrolls
    ? measuredWidth
    : readableTableWidth(measuredWidth, columns.length);
  const fits = preferredWidth <= 620 && columns.length <= 3;
  return {
    mode: scrolls ? 'scroll' : fits ? 'fit' : 'wrap',
    preferredWidth,
    minWidth,
    columns: scrolls
      ? columns
      : keepWordsWhole(
          expandColumnsToWidth(columns, preferredWidth),
          Math.max(1, preferredWidth / NARROW_PANE_WIDTH),
        ),
  };
}
