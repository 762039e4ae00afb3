/** The reading aids that a table gets; `toolbar` when one of them needs a control. */
export interface TableComplexityAttributes {
  readonly complexity: 'simple' | 'complex';
  readonly rowCount: number;
  readonly columnCount: number;
  readonly toolbar: boolean;
  readonly search: boolean;
  readonly freezeFirstColumn: boolean;
  readonly copyCsv: boolean;
  readonly stickyHeader: boolean;
}

/** What a table's author sets by hand, under the names of the component's attributes. */
type TableOverrides = Readonly<Record<string, unknown>>;

interface TableComplexityInput {
  /** The body rows, or their number. */
  readonly rows?: number | readonly unknown[];
  readonly columns?: number | readonly unknown[];
  readonly cells?: readonly string[];
  readonly overrides?: TableOverrides;
}

const DEFAULTS = {
  complexRows: 20,
  complexColumns: 8,
  complexCells: 100,
  longCellLength: 120,
  searchRows: 100,
  freezeRows: 20,
  freezeColumns: 6,
} as const;

function countOf(value: number | readonly unknown[]): number {
  if (typeof value !== 'number') return value.length;
  return Number.isFinite(value) ? Math.max(0, Math.trunc(value)) : 0;
}

function readSwitch(value: unknown, fallback: boolean): boolean {
  switch (String(value).trim().toLowerCase()) {
    case 'true':
    case '1':
    case 'yes':
    case 'on':
      return true;
    case 'false':
    case '0':
    case 'no':
    case 'off':
      return false;
    default:
      return fallback;
  }
}

export function tableComplexityAttributes({
  rows = 0,
  columns = 0,
  cells = [],
  overrides = {},
}: TableComplexityInput): TableComplexityAttributes {
  const rowCount = countOf(rows);
  const columnCount = countOf(columns);
  const isDense =
    rowCount > DEFAULTS.complexRows ||
    columnCount >= DEFAULTS.complexColumns ||
    rowCount * columnCount > DEFAULTS.complexCells ||
    cells.some((cell) => cell.trim().length >= DEFAULTS.longCellLength);

  const given = overrides['complexity'];
  const complexity =
    given === 'simple' || given === 'complex' ? given : isDense ? 'complex' : 'simple';
  const isComplex = complexity === 'complex';

  const search = readSwitch(overrides['search'], isComplex && rowCount > DEFAULTS.searchRows);
  const freezeFirstColumn = readSwitch(
    overrides['freezeFirstColumn'] ?? overrides['freeze'],
    isComplex && rowCount > DEFAULTS.freezeRows && columnCount >= DEFAULTS.freezeColumns,
  );
  const copyCsv = readSwitch(overrides['copyCsv'] ?? overrides['copy'], isComplex);
  const stickyHeader = readSwitch(
    overrides['stickyHeader'] ?? overrides['sticky'],
    isComplex && rowCount > DEFAULTS.complexRows,
  );
  return {
    complexity,
    rowCount,
    columnCount,
    toolbar: search || freezeFirstColumn || copyCsv,
    search,
    freezeFirstColumn,
    copyCsv,
    stickyHeader,
  };
}
