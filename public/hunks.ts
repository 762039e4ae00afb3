import { firstWhere } from './first-where.js';

export type Sequence = readonly string[];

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

/** A change between parts of two sequences, as one between the whole ones. */
export function hunkFrom(beforeFirst: number, afterFirst: number, hunk: Hunk): Hunk {
  return {
    beforeStart: beforeFirst + hunk.beforeStart,
    beforeEnd: beforeFirst + hunk.beforeEnd,
    afterStart: afterFirst + hunk.afterStart,
    afterEnd: afterFirst + hunk.afterEnd,
  };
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
    return hunksBetween(before.slice(first, end), after.slice(laterFirst, laterEnd)).map((part) =>
      hunkFrom(first, laterFirst, part),
    );
  });
}
