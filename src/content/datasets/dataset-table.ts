import type { DatasetManifest } from '../dataset-manifest.js';
import { mostDecimals } from '../number-text.js';
import { dayOf } from './calendar.js';
import type { DatasetRow } from './dataset-rows.js';
import type { DatasetValue } from './dataset-values.js';

/** The rows of one date: those of the table from `begin` up to `end`. */
export interface DateRows {
  readonly date: string;
  readonly day: number;
  readonly begin: number;
  readonly end: number;
}

/** A dataset sorted by date and read by column, which keeps queries over many rows fast. */
export interface DatasetTable {
  readonly dates: readonly DateRows[];
  column(name: string): readonly DatasetValue[];
  /** With how many decimals the numbers of a column are written. */
  decimals(name: string): number;
}

/** A loaded dataset is asked for view after view, and sorting it takes longer than a query. */
const tables = new WeakMap<readonly DatasetRow[], readonly [DatasetManifest, DatasetTable]>();

const collator = new Intl.Collator('en', { numeric: true });

export function datasetTable(rows: readonly DatasetRow[], manifest: DatasetManifest): DatasetTable {
  const [owner, known] = tables.get(rows) ?? [];
  if (known && owner === manifest) return known;
  const table = createTable(rows, manifest);
  tables.set(rows, [manifest, table]);
  return table;
}

function createTable(
  rows: readonly DatasetRow[],
  { primaryKey, time }: DatasetManifest,
): DatasetTable {
  const rowsByDate = new Map<string, DatasetRow[]>();
  for (const row of rows) {
    const date = textOf(row[time.field]);
    const others = rowsByDate.get(date);
    if (others) others.push(row);
    else rowsByDate.set(date, [row]);
  }

  const keys = primaryKey.filter((name) => name !== time.field);
  const groups = [...rowsByDate].sort(([left], [right]) => (left < right ? -1 : 1));
  const sorted = groups.flatMap(([, group]) =>
    group.sort((left, right) => compareKeys(left, right, keys)),
  );
  let end = 0;
  const dates = groups.map(([date, group]) => {
    const begin = end;
    end += group.length;
    return { date, day: dayOf(date), begin, end };
  });

  const columns = new Map<string, readonly DatasetValue[]>();
  const decimals = new Map<string, number>();
  const column = (name: string) => {
    const values = columns.get(name) ?? shareTexts(sorted.map((row) => row[name] ?? null));
    columns.set(name, values);
    return values;
  };
  return {
    dates,
    column,
    decimals(name) {
      const most = decimals.get(name) ?? mostDecimals(column(name));
      decimals.set(name, most);
      return most;
    },
  };
}

/** Makes equal texts one and the same, since comparing far-flung copies takes longer. */
function shareTexts(values: readonly DatasetValue[]): readonly DatasetValue[] {
  const texts = new Map<string, string>();
  return values.map((value) => {
    if (typeof value !== 'string') return value;
    const shared = texts.get(value) ?? value;
    texts.set(value, shared);
    return shared;
  });
}

function textOf(value: DatasetValue | undefined): string {
  return String(value ?? '');
}

function compareKeys(left: DatasetRow, right: DatasetRow, keys: readonly string[]): number {
  for (const key of keys) {
    const order = collator.compare(textOf(left[key]), textOf(right[key]));
    if (order !== 0) return order;
  }
  return 0;
}
