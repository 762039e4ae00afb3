import type { SourceLine } from '../src/types/source-lines.js';
import {
  type Hunk,
  hunkFrom,
  hunksBetween,
  partedAtLinesThatStayed,
  type Sequence,
} from './hunks.js';
import type { OutlineItem } from './outline.js';

export { MAX_MYERS_DIFF_DEPTH } from './hunks.js';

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
    const part = hunkFrom(beforeStart, afterStart, other);
    addRenumbered(part.beforeStart);
    [line, later] = [part.beforeEnd, part.afterEnd];
    parts.push(part);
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
