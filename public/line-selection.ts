import type { SourceLine, SourceLineRange } from '../src/types/source-lines.js';
import { firstWhere } from './first-where.js';
import { lineChangesBetween } from './line-changes.js';

/** Numbers a document's lines as its gutter does; a final line break starts no further line. */
export function sourceLinesFromMarkdown(source: string): SourceLine[] {
  const texts = source.split(/\r\n?|\n/);
  if (texts.length > 1 && texts.at(-1) === '') texts.pop();
  return texts.map((text, index) => ({ number: index + 1, text }));
}

/** Ascending, each line once. */
export function sortedLines(lines: Iterable<number>): number[] {
  return [...new Set(lines)].sort((one, other) => one - other);
}

/** Both ends inclusive. */
export function linesBetween(start: number, end: number): number[] {
  return Array.from({ length: Math.max(0, end - start + 1) }, (_, index) => start + index);
}

/** The runs of consecutive lines. */
export function rangesFromLines(lines: Iterable<number>): SourceLineRange[] {
  const ranges: { start: number; end: number }[] = [];
  for (const line of sortedLines(lines)) {
    const last = ranges.at(-1);
    if (last?.end === line - 1) last.end = line;
    else ranges.push({ start: line, end: line });
  }
  return ranges;
}

/** The lines as people write them: 1-3,5. */
export function formatLineRange(lines: Iterable<number>): string {
  return rangesFromLines(lines)
    .map(({ start, end }) => (start === end ? String(start) : `${start}-${end}`))
    .join(',');
}

export interface LineSelection {
  readonly selectedLines: readonly number[];
  /** The line from which an extending click measures. */
  readonly selectionAnchor: number | null;
}

interface LineClick {
  readonly selectedLines?: Iterable<number>;
  readonly selectionAnchor?: number | null;
  readonly start: number;
  readonly end?: number;
  readonly extend?: boolean;
  readonly toggle?: boolean;
}

/** The selection after a click on the button of the lines from `start` to `end`. */
export function selectionForSourceRange({
  selectedLines = [],
  selectionAnchor = null,
  start,
  end = start,
  extend = false,
  toggle = false,
}: LineClick): LineSelection {
  const selected = sortedLines(selectedLines);
  if (!Number.isInteger(start) || !Number.isInteger(end)) {
    return { selectedLines: selected, selectionAnchor };
  }
  const lower = Math.min(start, end);
  const upper = Math.max(start, end);
  if (extend && selectionAnchor !== null) {
    const span = linesBetween(Math.min(selectionAnchor, lower), Math.max(selectionAnchor, upper));
    return { selectedLines: span, selectionAnchor };
  }
  const clicked = linesBetween(lower, upper);
  if (!toggle) return { selectedLines: clicked, selectionAnchor: upper };
  const others = selected.filter((line) => line < lower || line > upper);
  const areAllSelected = selected.length - others.length === clicked.length;
  return {
    selectedLines: areAllSelected ? others : sortedLines([...others, ...clicked]),
    selectionAnchor: upper,
  };
}

/** The selected lines after an edit: each stays with its text, and goes with it. */
export function linesAfterEdit(lines: Iterable<number>, before: string, after: string): number[] {
  const hunks = lineChangesBetween(before.split('\n'), after.split('\n'));
  return [...lines].flatMap((line) => {
    const hunk = hunks[firstWhere(hunks, ({ beforeStart }) => beforeStart >= line) - 1];
    if (!hunk) return line;
    if (line > hunk.beforeEnd) return line + hunk.afterEnd - hunk.beforeEnd;
    const moved = line + hunk.afterStart - hunk.beforeStart;
    return moved <= hunk.afterEnd ? moved : [];
  });
}

/** The fragment that names one run of lines in an address; empty for none or several runs. */
export function hashFromLines(lines: Iterable<number>): string {
  const [range, ...others] = rangesFromLines(lines);
  if (!range || others.length > 0) return '';
  return range.start === range.end ? `#L${range.start}` : `#L${range.start}-L${range.end}`;
}

/** An address may name any number of lines; hardly a document has as many. */
const MOST_LINES = 100_000;

/** The lines that a fragment names, of those that the document has. */
export function parseLineHash(hash: string, lineCount = MOST_LINES): number[] {
  const [, first, second = first] = /^#L(\d+)(?:-L?(\d+))?$/.exec(hash) ?? [];
  if (first === undefined) return [];
  const ends = [Number(first), Number(second)];
  return linesBetween(Math.max(1, Math.min(...ends)), Math.min(lineCount, Math.max(...ends)));
}

/** A gutter button's first line and its edges in the page. */
export interface GutterButtonRect {
  readonly line: number;
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

/** The line whose button is nearest to a click in the gutter's column. */
export function lineFromGutterPoint({
  x,
  y,
  buttonRects = [],
  leftTolerance = 8,
  rightTolerance = 24,
}: {
  readonly x: number;
  readonly y: number;
  readonly buttonRects?: readonly GutterButtonRect[];
  readonly leftTolerance?: number;
  readonly rightTolerance?: number;
}): number | null {
  const rects = buttonRects.filter(({ line, left, right, top, bottom }) =>
    [line, left, right, top, bottom].every(Number.isFinite),
  );
  const isInColumn =
    rects.some(({ left }) => x >= left - leftTolerance) &&
    rects.some(({ right }) => x <= right + rightTolerance);
  if (!isInColumn) return null;
  const hit = rects.find(({ top, bottom }) => top <= y && y <= bottom);
  if (hit) return hit.line;
  const distance = ({ top, bottom }: GutterButtonRect) => Math.abs((top + bottom) / 2 - y);
  return rects.reduce((nearest, rect) => (distance(rect) < distance(nearest) ? rect : nearest))
    .line;
}

/** Whether a click in the document takes the selection away. */
export function shouldClearLineSelection({
  selectedCount,
  isInteractive,
  hasLineTarget,
  gutterLine,
}: {
  readonly selectedCount: number;
  readonly isInteractive: boolean;
  readonly hasLineTarget: boolean;
  readonly gutterLine: number | null;
}): boolean {
  return selectedCount > 0 && !isInteractive && !hasLineTarget && gutterLine === null;
}

export function formatQuotedSourceLines(sourceLines: readonly SourceLine[]): string {
  return sourceLines
    .map(({ number, text }) => (text === '' ? `> ${number} |` : `> ${number} | ${text}`))
    .join('\n');
}

/** What "Copy content" puts on the clipboard: the lines and where they stand. */
export function formatLineReference({
  path,
  selectedLines,
  sourceLines,
}: {
  readonly path: string;
  readonly selectedLines: Iterable<number>;
  readonly sourceLines: readonly SourceLine[];
}): string {
  const numbers = sortedLines(selectedLines);
  if (numbers.length === 0) return '';
  const texts = new Map(sourceLines.map(({ number, text }) => [number, text]));
  const quoted = numbers.map((number) => ({ number, text: texts.get(number) ?? '' }));
  return `${formatQuotedSourceLines(quoted)}\n\nSource: ${path}:${formatLineRange(numbers)}\n\n`;
}
