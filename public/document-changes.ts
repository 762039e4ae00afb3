import type { SourceLine } from '../src/types/source-lines.js';
import { firstWhere } from './first-where.js';
import type { OutlineItem } from './outline.js';

export interface ChangedLineState {
  readonly line: number;
  /** Null for an added line. */
  readonly baselineLine: number | null;
  readonly kind: 'unchanged' | 'modified' | 'added';
}

/** New text: a whole line, or characters inside a modified one. */
export interface ChangedTextRange {
  readonly from: number;
  readonly to: number;
  readonly line: number;
  readonly kind: 'added' | 'modified';
}

/** Characters that a modified line lost. */
export interface InlineDeletion {
  readonly at: number;
  readonly text: string;
  readonly line: number;
  readonly baselineLine: number;
}

/** Whole lines that are gone. Behind the last line, `beforeLine` is one more than there are lines. */
export interface LineDeletion {
  readonly beforeLine: number;
  readonly at: number;
  /** Numbered as in the baseline. */
  readonly lines: readonly SourceLine[];
}

/** What of a document is unpublished. Offsets are those of the current text with LF line breaks. */
export interface DocumentChangeModel {
  /** Whether there was a baseline to compare with. */
  readonly available: boolean;
  readonly changed: boolean;
  readonly hasDeletions: boolean;
  /** Ascending; lines that are gone count for the one that took their place. */
  readonly changedLines: readonly number[];
  readonly currentLines: readonly ChangedLineState[];
  readonly textRanges: readonly ChangedTextRange[];
  readonly inlineDeletions: readonly InlineDeletion[];
  readonly lineDeletions: readonly LineDeletion[];
}

export function emptyDocumentChangeModel(): DocumentChangeModel {
  return {
    available: false,
    changed: false,
    hasDeletions: false,
    changedLines: [],
    currentLines: [],
    textRanges: [],
    inlineDeletions: [],
    lineDeletions: [],
  };
}

type Sequence = readonly string[];

/** A stretch of one sequence and what stands for it in the other; one of both may be empty. */
export interface Hunk {
  beforeStart: number;
  beforeEnd: number;
  afterStart: number;
  afterEnd: number;
}

/** A stretch with more changes counts as rewritten: the search grows with their square. */
export const MAX_MYERS_DIFF_DEPTH = 512;

/**
 * How far in the first sequence a number of changes leads, listed by how many of them are deletions.
 * The others are insertions, so the place in the second one follows: the stretch starts at the same
 * index in both.
 */
type Reach = readonly number[];

/** Whether the furthest way ends with an insertion; on a tie it is a deletion. */
function endsWithInsertion(previous: Reach, deletions: number): boolean {
  if (deletions === 0 || deletions === previous.length) return deletions === 0;
  return (previous[deletions - 1] ?? 0) < (previous[deletions] ?? 0);
}

/** The fewest deletions and insertions that explain a stretch; the stretch itself for too many. */
function fewestChanges(before: Sequence, after: Sequence, stretch: Hunk): Hunk[] {
  const { beforeStart, beforeEnd, afterEnd } = stretch;
  let previous: Reach = [beforeStart];
  const reaches = [previous];
  for (let changes = 1; changes <= MAX_MYERS_DIFF_DEPTH; changes += 1) {
    const reach: number[] = [];
    for (let deletions = 0; deletions <= changes; deletions += 1) {
      let x = endsWithInsertion(previous, deletions)
        ? (previous[deletions] ?? 0)
        : (previous[deletions - 1] ?? 0) + 1;
      let y = x + changes - 2 * deletions;
      while (x < beforeEnd && y < afterEnd && before[x] === after[y]) {
        x += 1;
        y += 1;
      }
      if (x >= beforeEnd && y >= afterEnd) return traceBack(reaches, deletions);
      reach.push(x);
    }
    reaches.push(reach);
    previous = reach;
  }
  return [stretch];
}

function traceBack(reaches: readonly Reach[], allDeletions: number): Hunk[] {
  const hunks: Hunk[] = [];
  let deletions = allDeletions;
  for (const [changes, reach] of [...reaches.entries()].reverse()) {
    const isInsertion = endsWithInsertion(reach, deletions);
    if (!isInsertion) deletions -= 1;
    const x = reach[deletions] ?? 0;
    const y = x + changes - 2 * deletions;
    const end = isInsertion ? { beforeEnd: x, afterEnd: y + 1 } : { beforeEnd: x + 1, afterEnd: y };
    const next = hunks.at(-1);
    if (next?.beforeStart === end.beforeEnd && next.afterStart === end.afterEnd) {
      next.beforeStart = x;
      next.afterStart = y;
    } else {
      hunks.push({ beforeStart: x, afterStart: y, ...end });
    }
  }
  return hunks.reverse();
}

/** The one stretch outside of which two texts or sequences are the same. */
export function stretchBetween(before: ArrayLike<string>, after: ArrayLike<string>): Hunk {
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start += 1;
  let beforeEnd = before.length;
  let afterEnd = after.length;
  while (beforeEnd > start && afterEnd > start && before[beforeEnd - 1] === after[afterEnd - 1]) {
    beforeEnd -= 1;
    afterEnd -= 1;
  }
  return { beforeStart: start, beforeEnd, afterStart: start, afterEnd };
}

/** The stretches in which two sequences differ. */
export function hunksBetween(before: Sequence, after: Sequence): Hunk[] {
  const stretch = stretchBetween(before, after);
  const { beforeStart, beforeEnd, afterStart, afterEnd } = stretch;
  if (beforeEnd > beforeStart && afterEnd > afterStart) {
    return fewestChanges(before, after, stretch);
  }
  return beforeEnd === afterEnd ? [] : [stretch];
}

/** Where each line stands that there is once. */
function singleLines(lines: Sequence, start: number, end: number): ReadonlyMap<string, number> {
  const places = new Map<string, number>();
  const repeated = new Set<string>();
  for (let index = start; index < end; index += 1) {
    const line = lines[index] ?? '';
    if (places.has(line)) repeated.add(line);
    places.set(line, index);
  }
  for (const line of repeated) places.delete(line);
  return places;
}

/** Most of the places that ascend together. */
function ascending(places: readonly (readonly [number, number])[]) {
  interface Row {
    readonly place: readonly [number, number];
    readonly previous: Row | undefined;
  }
  const ends: Row[] = [];
  for (const place of places) {
    const index = firstWhere(ends, (end) => end.place[1] >= place[1]);
    ends[index] = { place, previous: ends[index - 1] };
  }
  const result: (readonly [number, number])[] = [];
  for (let row = ends.at(-1); row; row = row.previous) result.push(row.place);
  return result.reverse();
}

/**
 * A formatter changes more lines at once than are compared: then they are, from one that stayed to the
 * next. Where only a small share of the lines did, the text was rewritten.
 */
export function partedAtLinesThatStayed(
  before: Sequence,
  after: Sequence,
  hunk: Hunk,
  smallShare = 0,
): readonly Hunk[] {
  const { beforeStart, beforeEnd, afterStart, afterEnd } = hunk;
  const earlier = singleLines(before, beforeStart, beforeEnd);
  const later = singleLines(after, afterStart, afterEnd);
  const stayed = ascending(
    [...earlier].flatMap(([line, index]) => {
      const place = later.get(line);
      return place === undefined ? [] : [[index, place] as const];
    }),
  );
  if (stayed.length <= smallShare * Math.min(earlier.size, later.size)) return [hunk];
  let [start, laterStart] = [beforeStart, afterStart];
  return [...stayed, [beforeEnd, afterEnd] as const].flatMap(([end, laterEnd]) => {
    const [first, laterFirst] = [start, laterStart];
    [start, laterStart] = [end + 1, laterEnd + 1];
    return hunksBetween(before.slice(first, end), after.slice(laterFirst, laterEnd)).map(
      (part) => ({
        beforeStart: first + part.beforeStart,
        beforeEnd: first + part.beforeEnd,
        afterStart: laterFirst + part.afterStart,
        afterEnd: laterFirst + part.afterEnd,
      }),
    );
  });
}

/** Where each text starts when they are joined, and where one more would. */
function startOffsets(texts: Sequence, gap: number): (index: number) => number {
  const starts = new Int32Array(texts.length + 1);
  texts.forEach((text, index) => {
    starts[index + 1] = (starts[index] ?? 0) + text.length + gap;
  });
  return (index) => starts[index] ?? 0;
}

/** The lines of a text; a line break at its end begins none. */
export function linesOf(text: string): string[] {
  const lines = text.split('\n');
  if (lines.at(-1) === '') lines.pop();
  return lines;
}

export function withLineFeeds(text: string): string {
  return text.includes('\r') ? text.replace(/\r\n?/g, '\n') : text;
}

const NUMBER = /^[\s#>*_(]*\w{1,4}[.)][\s*_]*(?=\S)/;
const withoutNumber = (line: string) => line.replace(NUMBER, '');

/** A clause put in above others gives each of them another number: they stay the same clauses. */
function cutAtRenumberedLines(before: Sequence, after: Sequence, hunk: Hunk): Hunk[] {
  const { beforeStart, beforeEnd, afterStart, afterEnd } = hunk;
  const parts: Hunk[] = [];
  let [line, later] = [beforeStart, afterStart];
  const addRenumbered = (end: number) => {
    for (; line < end; line += 1, later += 1) {
      if (before[line] === after[later]) continue;
      parts.push({
        beforeStart: line,
        beforeEnd: line + 1,
        afterStart: later,
        afterEnd: later + 1,
      });
    }
  };
  const old = before.slice(beforeStart, beforeEnd).map(withoutNumber);
  const now = after.slice(afterStart, afterEnd).map(withoutNumber);
  const others = hunksBetween(old, now).flatMap((other) =>
    partedAtLinesThatStayed(old, now, other, 0.1),
  );
  for (const other of others) {
    addRenumbered(beforeStart + other.beforeStart);
    [line, later] = [beforeStart + other.beforeEnd, afterStart + other.afterEnd];
    parts.push({
      beforeStart: beforeStart + other.beforeStart,
      beforeEnd: line,
      afterStart: afterStart + other.afterStart,
      afterEnd: later,
    });
  }
  addRenumbered(beforeEnd);
  return parts;
}

interface CharacterChange {
  readonly from: number;
  readonly to: number;
  /** What stood there before. */
  readonly deleted: string;
}

type LinePairs = Map<string, readonly CharacterChange[]>;

/** The line pairs of the last comparison: from key to key nearly all of them stay as they are. */
let lastPairs: LinePairs = new Map();

const deletedIn = ({ beforeStart, beforeEnd }: Hunk): number => beforeEnd - beforeStart;
const addedIn = ({ afterStart, afterEnd }: Hunk): number => afterEnd - afterStart;
const sizeOf = (hunk: Hunk): number => Math.max(deletedIn(hunk), addedIn(hunk));

/** Whether two changes make other words together: either text can be read where it only got longer. */
const areReworded = (one: Hunk, other: Hunk): boolean =>
  deletedIn(one) + deletedIn(other) > 0 && addedIn(one) + addedIn(other) > 0;

/** Other words share letters with those that stood there: nobody can read what is left between these. */
function joinScattered(hunks: readonly Hunk[]): Hunk[] {
  const joined: Hunk[] = [];
  for (let hunk of hunks) {
    for (;;) {
      const last = joined.at(-1);
      if (!last || !areReworded(last, hunk)) break;
      if (hunk.beforeStart - last.beforeEnd > Math.min(sizeOf(last), sizeOf(hunk))) break;
      joined.pop();
      hunk = { ...hunk, beforeStart: last.beforeStart, afterStart: last.afterStart };
    }
    joined.push(hunk);
  }
  return joined;
}

/** How a line differs from its earlier text, with offsets in the new one. No character is split. */
function characterChanges(earlier: string, later: string): CharacterChange[] {
  const before = Array.from(earlier);
  const after = Array.from(later);
  const start = startOffsets(after, 0);
  return joinScattered(hunksBetween(before, after)).map(
    ({ beforeStart, beforeEnd, afterStart, afterEnd }) => ({
      from: start(afterStart),
      to: start(afterEnd),
      deleted: before.slice(beforeStart, beforeEnd).join(''),
    }),
  );
}

/** Compares a document with its baseline, line by line and within modified lines. */
export function createDocumentChangeModel({
  baselineSource = '',
  currentSource = '',
  available = true,
}: {
  readonly baselineSource?: string;
  readonly currentSource?: string;
  readonly available?: boolean;
}): DocumentChangeModel {
  if (!available) return emptyDocumentChangeModel();
  const text = withLineFeeds(currentSource);
  return compareDocumentLines(linesOf(withLineFeeds(baselineSource)), linesOf(text), text.length);
}

/** The same for texts whose lines are known; a line break at the end begins no line of its own. */
export function compareDocumentLines(
  baseline: Sequence,
  lines: Sequence,
  textLength: number,
): DocumentChangeModel {
  const lineStart = startOffsets(lines, 1);

  const changedLines = new Set<number>();
  const currentLines: ChangedLineState[] = [];
  const textRanges: ChangedTextRange[] = [];
  const inlineDeletions: InlineDeletion[] = [];
  const lineDeletions: LineDeletion[] = [];

  const pairs: LinePairs = new Map();
  const changesOfPair = (earlier: string, later: string) => {
    const key = `${earlier}\n${later}`;
    const changes = lastPairs.get(key) ?? characterChanges(earlier, later);
    pairs.set(key, changes);
    return changes;
  };

  const addUnchangedLines = (end: number, baselineEnd: number) => {
    for (let line = currentLines.length + 1; line <= end; line += 1) {
      currentLines.push({ line, baselineLine: line + baselineEnd - end, kind: 'unchanged' });
    }
  };

  const hunks = hunksBetween(baseline, lines).flatMap((hunk) =>
    cutAtRenumberedLines(baseline, lines, hunk),
  );
  for (const { beforeStart, beforeEnd, afterStart, afterEnd } of hunks) {
    addUnchangedLines(afterStart, beforeStart);
    const pairCount = Math.min(beforeEnd - beforeStart, afterEnd - afterStart);
    for (let index = afterStart; index < afterEnd; index += 1) {
      const line = index + 1;
      const start = lineStart(index);
      const current = lines[index] ?? '';
      changedLines.add(line);
      if (index >= afterStart + pairCount) {
        currentLines.push({ line, baselineLine: null, kind: 'added' });
        const to = start + current.length;
        if (current !== '') textRanges.push({ from: start, to, line, kind: 'added' });
        continue;
      }
      const baselineLine = beforeStart + index - afterStart + 1;
      currentLines.push({ line, baselineLine, kind: 'modified' });
      for (const change of changesOfPair(baseline[baselineLine - 1] ?? '', current)) {
        const [from, to] = [start + change.from, start + change.to];
        const { deleted } = change;
        if (from < to) textRanges.push({ from, to, line, kind: 'modified' });
        if (deleted) inlineDeletions.push({ at: from, text: deleted, line, baselineLine });
      }
    }
    const firstDeleted = beforeStart + pairCount;
    if (firstDeleted < beforeEnd) {
      lineDeletions.push({
        beforeLine: afterEnd + 1,
        at: Math.min(lineStart(afterEnd), textLength),
        lines: baseline
          .slice(firstDeleted, beforeEnd)
          .map((deleted, index) => ({ number: firstDeleted + index + 1, text: deleted })),
      });
      changedLines.add(Math.max(1, Math.min(afterEnd + 1, lines.length)));
    }
  }
  addUnchangedLines(lines.length, baseline.length);
  lastPairs = pairs;

  return {
    available: true,
    changed: changedLines.size > 0,
    hasDeletions: inlineDeletions.length > 0 || lineDeletions.length > 0,
    changedLines: [...changedLines],
    currentLines,
    textRanges,
    inlineDeletions,
    lineDeletions,
  };
}

/** Whether a line between two others, in either order, is changed. */
export function sourceRangeHasChanged(
  { changedLines }: DocumentChangeModel,
  start: number,
  end: number = start,
): boolean {
  if (!Number.isInteger(start) || !Number.isInteger(end)) return false;
  const [first, last] = [Math.min(start, end), Math.max(start, end)];
  return changedLines.some((line) => first <= line && line <= last);
}

export interface OutlineChangeTargets {
  /** The outline entries that own a changed line. */
  readonly targetIds: readonly string[];
  readonly beforeFirstHeading: boolean;
}

export function changedOutlineTargets(
  outlineItems: readonly OutlineItem[],
  changedLines: readonly number[],
): OutlineChangeTargets {
  const items = outlineItems.filter(({ sourceLine }) => sourceLine !== undefined);
  const owners = changedLines.map((line) => {
    const next = items.findIndex(({ sourceLine = 0 }) => sourceLine > line);
    return (next < 0 ? items.at(-1) : items[next - 1])?.id ?? '';
  });
  const targetIds = [...new Set(owners)].filter(Boolean);
  return { targetIds, beforeFirstHeading: owners.includes('') };
}
