/** Numbers and dates need the same room everywhere; only texts are measured. */
type FixedColumnKind = 'number' | 'date';
type TextColumnKind = 'token' | 'text' | 'detail' | 'longText' | 'hardToken';

type TableColumnKind = FixedColumnKind | TextColumnKind;

/** Widths in pixels. */
export interface TableColumnLayout {
  readonly kind: TableColumnKind;
  readonly width: number;
  readonly minWidth: number;
  /** What its longest word takes. */
  readonly wordWidth: number;
}

/** Visual lengths of a column's texts, header included. */
interface ColumnMetrics {
  readonly header: number;
  readonly maxLength: number;
  readonly average: number;
  readonly p80: number;
  readonly maxTokenLength: number;
}

interface ColumnWidthRule {
  readonly min: number;
  readonly max: number;
  /** The share of a table's extra width. */
  readonly weight: number;
}

interface TextWidthRule extends ColumnWidthRule {
  readonly measure: (metrics: ColumnMetrics) => number;
}

const WIDTHS: Readonly<
  Record<FixedColumnKind, ColumnWidthRule> & Record<TextColumnKind, TextWidthRule>
> = {
  number: { min: 64, max: 108, weight: 0.25 },
  date: { min: 96, max: 132, weight: 0.25 },
  token: {
    min: 80,
    max: 148,
    weight: 0.35,
    measure: ({ p80, header }) => Math.max(10, p80, header) * 8 + 28,
  },
  text: {
    min: 96,
    max: 260,
    weight: 1.25,
    measure: ({ p80, maxLength, header, average }) =>
      Math.max(p80, 0.82 * maxLength, header, 1.2 * average, 8) * 8 + 30,
  },
  detail: {
    min: 180,
    max: 420,
    weight: 3,
    measure: ({ maxLength, p80, header }) => Math.max(14, maxLength, 1.15 * p80, header) * 14 + 72,
  },
  longText: {
    min: 176,
    max: 520,
    weight: 2,
    measure: ({ maxLength, average }) => {
      const lines = maxLength > 140 ? 3 : 2.5;
      return Math.max(22, Math.ceil(maxLength / lines), Math.ceil(1.25 * average)) * 8 + 34;
    },
  },
  hardToken: {
    min: 180,
    max: 560,
    weight: 1.5,
    measure: ({ maxTokenLength }) => Math.min(maxTokenLength, 64) * 7 + 36,
  },
};

const HARD_TOKEN_LENGTH = 42;

/** A long number keeps its digits together: "1,234,567.8" above a "9" reads as another one. */
const MAX_NUMBER_WIDTH = 400;

function widthOfFixedKind(
  kind: FixedColumnKind,
  header: string,
  values: readonly string[],
): TableColumnLayout {
  const { min, max } = WIDTHS[kind];
  const longest = values.map(visualLength).reduce((most, length) => Math.max(most, length), 0);
  const valueWidth = Math.min(MAX_NUMBER_WIDTH, Math.round(longest * 16 + 18));
  const needed = Math.max(valueWidth, wordWidth([header]));
  const minWidth = valueWidth > max ? valueWidth : min;
  return { kind, width: Math.max(needed, max), minWidth, wordWidth: needed };
}

const NUMBER = /^[+-]?[¥$]?\d[\d,.]*%?(?:\s*(?:万|元|倍|k|K|M|GB|MB))?$/;
const DATE = /^(?:\d{4}[-/]\d{1,2}(?:[-/]\d{1,2})?|\d{1,2}[-/]\d{1,2})$/;
const DETAIL_HEADER = /口径|路径|说明|备注|描述|来源|依据|公式|计算|规则|原因/;
const DETAIL_VALUE = /(?:^|[ \u3000])=|源表|合并表|口径|路径|快照/;

/** How wide a text looks: an ASCII character takes little more than half of a Chinese one. */
export function visualLength(text: string): number {
  let length = 0;
  for (const character of text) length += character <= '\u007f' ? 0.58 : 1;
  return length;
}

/** Short tokens fit every column, so only long ones are looked for. */
function longestTokenLength(texts: readonly string[]): number {
  const tokens = texts.flatMap((text) => text.match(/\S{42,}/g) ?? []);
  return tokens.map(visualLength).reduce((longest, length) => Math.max(longest, length), 0);
}

function columnMetrics(header: string, texts: readonly string[]): ColumnMetrics {
  const lengths = texts.map(visualLength);
  const average = lengths.reduce((sum, length) => sum + length, 0) / Math.max(1, lengths.length);
  const sorted = new Float64Array(lengths).sort();
  const maxLength = sorted.at(-1) ?? 0;
  return {
    header: visualLength(header),
    maxLength,
    average,
    p80: sorted[Math.floor((sorted.length - 1) * 0.8)] ?? 0,
    maxTokenLength: maxLength < HARD_TOKEN_LENGTH ? 0 : longestTokenLength(texts),
  };
}

function fixedKind(values: readonly string[]): FixedColumnKind | null {
  if (values.length === 0) return null;
  if (values.every((value) => NUMBER.test(value))) return 'number';
  return values.every((value) => DATE.test(value)) ? 'date' : null;
}

function textKind(
  header: string,
  values: readonly string[],
  { maxTokenLength, maxLength, average }: ColumnMetrics,
): TextColumnKind {
  if (DETAIL_HEADER.test(header) || values.some((value) => DETAIL_VALUE.test(value))) {
    return 'detail';
  }
  if (maxTokenLength >= HARD_TOKEN_LENGTH) return 'hardToken';
  if (maxLength >= 48 || average >= 26) return 'longText';
  const isRepetitive = values.length > 0 && new Set(values).size / values.length <= 0.75;
  return maxLength <= 16 && isRepetitive ? 'token' : 'text';
}

/** The visual length of the longest word. Browsers break one behind a hyphen, but dates belong together. */
export function longestWord(texts: readonly string[]): number {
  let longest = 0;
  for (const text of texts) {
    for (const word of text.split(/\s+|-(?!\d)/)) longest = Math.max(longest, visualLength(word));
  }
  return longest;
}

/** What the longest word takes; a very long one breaks anyway. */
function wordWidth(texts: readonly string[]): number {
  const longest = longestWord(texts);
  return longest < HARD_TOKEN_LENGTH / 2 ? Math.ceil(longest * 14 + 24) : 0;
}

/**
 * In a narrower pane all columns shrink alike. Those that could no longer hold their words are given
 * room by those that have more than they need: Chinese has no words to hold, but is read in lines.
 */
export function keepWordsWhole(
  columns: readonly TableColumnLayout[],
  shrinkage: number,
  mostForWord = Math.max(...columns.map((column) => column.wordWidth * shrinkage)),
): readonly TableColumnLayout[] {
  const spare = columns.map(
    ({ width, minWidth, wordWidth: words }) =>
      width - Math.max(minWidth, words, Math.min(words * shrinkage, mostForWord)),
  );
  const wanted = spare.reduce((sum, room) => sum + Math.max(0, -room), 0);
  const free = spare.reduce((sum, room) => sum + Math.max(0, room), 0);
  // Texts keep half of their room: where that leaves too little, the longest words hold in a wider pane.
  if (wanted > free / 2 && mostForWord > 1) {
    return keepWordsWhole(columns, shrinkage, 0.95 * mostForWord);
  }
  if (wanted === 0 || free === 0) return columns;
  const moved = Math.min(wanted, free);
  return columns.map((column, index) => {
    const room = spare[index] ?? 0;
    return { ...column, width: column.width - (room * moved) / (room > 0 ? free : wanted) };
  });
}

/** The layout of a column whose texts may begin with its header. */
export function columnLayout(name: string, texts: readonly string[]): TableColumnLayout {
  const header = name.trim();
  const filled = texts.map((text) => text.trim()).filter((text) => text !== '');
  const values = filled[0] === header ? filled.slice(1) : filled;
  const fixed = fixedKind(values);
  if (fixed) return widthOfFixedKind(fixed, header, values);

  const metrics = columnMetrics(header, header === '' ? values : [header, ...values]);
  const kind = textKind(header, values, metrics);
  const { min, max, measure } = WIDTHS[kind];
  const width = Math.min(max, Math.max(min, Math.round(measure(metrics))));
  const words = wordWidth(header === '' ? values : [header, ...values]);
  return { kind, width, minWidth: min, wordWidth: words };
}

/** Shares out extra width by kind; the last column takes what rounding leaves. */
export function expandColumnsToWidth(
  columns: readonly TableColumnLayout[],
  width: number,
): readonly TableColumnLayout[] {
  const extra = Math.round(width - columns.reduce((sum, column) => sum + column.width, 0));
  if (extra <= 0) return columns;
  const totalWeight = columns.reduce((sum, column) => sum + WIDTHS[column.kind].weight, 0);
  let left = extra;
  return columns.map((column, index) => {
    const isLast = index === columns.length - 1;
    const share = isLast ? left : Math.floor((extra * WIDTHS[column.kind].weight) / totalWeight);
    left -= share;
    return { ...column, width: column.width + share };
  });
}
