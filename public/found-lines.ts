import { type Hunk, stretchBetween } from './hunks.js';
import { isComparable, likeness, lineChangesBetween, wordsOf } from './line-changes.js';

type Lines = readonly string[];

/** Lines from a start to before an end. */
export interface LineStretch {
  readonly start: number;
  readonly end: number;
}

/** What stands for a line after some changes; empty when it is gone. */
export function lineAfter(changes: readonly Hunk[], line: number): LineStretch {
  const change = changes.findLast(({ beforeStart }) => beforeStart <= line);
  if (!change) return { start: line, end: line + 1 };
  if (line < change.beforeEnd) return { start: change.afterStart, end: change.afterEnd };
  const start = line - change.beforeEnd + change.afterEnd;
  return { start, end: start + 1 };
}

/** Lines, and what a newer text has for them: none where they stood when they have gone. */
interface FoundLines {
  readonly before: LineStretch;
  readonly after: LineStretch;
  /** The one line that is most like the one that was looked for. */
  readonly line: number | null;
}

const linesIn = ({ start, end }: LineStretch) =>
  Array.from({ length: end - start }, (_, index) => start + index);

/** Whether most letters stayed where the only word of a line was corrected. */
function isCorrected(line: string, later: string): boolean {
  const { beforeStart, beforeEnd } = stretchBetween(line, later);
  return (line.length - beforeEnd + beforeStart) * 2 >= Math.min(line.length, later.length);
}

/**
 * Finds a line that others rewrote or moved in their newer text, with its neighbours where their words
 * were wrapped anew.
 */
export function findLine(before: Lines, after: Lines, line: number): FoundLines {
  const changes = lineChangesBetween(before, after);
  const own = { start: line, end: line + 1 };
  const here = lineAfter(changes, line);
  const change = changes.find(
    ({ beforeStart, beforeEnd }) => beforeStart <= line && line < beforeEnd,
  );
  if (!change) return { before: own, after: here, line: here.start };

  const words = wordsOf(before.slice(line, line + 1));
  const mostAlike = (lines: readonly number[], least: number) => {
    let [best, value]: [number | null, number] = [null, least];
    for (const each of lines) {
      const alike = likeness(words, wordsOf(after.slice(each, each + 1)));
      if (alike > value) [best, value] = [each, alike];
    }
    return best;
  };
  const inPlace = mostAlike(linesIn(here), 0);
  if (inPlace !== null && isComparable(change)) {
    const stretch = { start: change.beforeStart, end: change.beforeEnd };
    return { before: stretch, after: here, line: inPlace };
  }
  const elsewhere = changes.flatMap(({ afterStart, afterEnd }) =>
    linesIn({ start: afterStart, end: afterEnd }),
  );
  const moved = inPlace ?? mostAlike(elsewhere, 0.5);
  if (moved !== null) {
    return { before: own, after: { start: moved, end: moved + 1 }, line: moved };
  }
  const isOneLine = change.beforeEnd - change.beforeStart === 1 && here.end - here.start === 1;
  return isOneLine && isCorrected(before[line] ?? '', after[here.start] ?? '')
    ? { before: own, after: here, line: here.start }
    : { before: own, after: { start: here.end, end: here.end }, line: null };
}
