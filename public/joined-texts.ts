import { type Conflict, conflictsIn, withConflicts, withoutConflicts } from './conflict-marks.js';
import { withLineFeeds } from './document-changes.js';
import { firstWhere } from './first-where.js';
import type { LineStretch } from './found-lines.js';
import { hunksBetween } from './hunks.js';
import { isRewrittenInPlace, lineChangesBetween } from './line-changes.js';

type Lines = readonly string[];

interface JoinedTexts {
  readonly text: string;
  /** Whether it has everything that the two changed. */
  readonly isWhole: boolean;
}

const hasLastBreak = (text: string) => text === '' || text.endsWith('\n');

/** All lines end with a break here, so that the last one is a line like any other. */
const linesOf = (text: string): Lines => (hasLastBreak(text) ? text : `${text}\n`).split('\n');

/** What somebody made of some lines of the earlier text. */
interface Change extends LineStretch {
  readonly lines: Lines;
}

/**
 * Lines that went are changes of their own, one by one: others may still write in some of them. So are many that
 * were rewritten: others may add some between them.
 */
const changesBetween = (before: Lines, after: Lines): readonly Change[] =>
  lineChangesBetween(before, after).flatMap((hunk) => {
    const { beforeStart, beforeEnd, afterStart, afterEnd } = hunk;
    const lines = after.slice(afterStart, afterEnd);
    if (lines.length > 0 && !isRewrittenInPlace(before, after, hunk)) {
      return { start: beforeStart, end: beforeEnd, lines };
    }
    return Array.from({ length: beforeEnd - beforeStart }, (_, index) => ({
      start: beforeStart + index,
      end: beforeStart + index + 1,
      lines: lines.slice(index, index + 1),
    })).filter((change) => change.lines[0] !== before[change.start]);
  });

const isSameStretch = (one: Change, other: Change) =>
  one.start === other.start && one.end === other.end;

/** What was done to some lines, and between them. */
const changesIn = (changes: readonly Change[], { start, end }: LineStretch) =>
  changes.slice(
    firstWhere(changes, (change) => change.end > start),
    firstWhere(changes, (change) => change.start >= end),
  );

function isApartFrom(others: readonly LineStretch[], { start, end }: LineStretch): boolean {
  const next = others[firstWhere(others, (other) => other.end > start)];
  return !next || end <= next.start;
}

/**
 * Whoever takes Git's marks away has settled the whole conflict: these changes are one. It may reach into the
 * next conflict, too.
 */
function withSettledAsOne(
  changes: readonly Change[],
  before: Lines,
  conflicts: readonly Conflict[],
): readonly Change[] {
  const settled: LineStretch[] = [];
  for (const { start, middle, end } of conflicts) {
    const marks = [start, middle, end - 1];
    if (marks.every((mark) => isApartFrom(changes, { start: mark, end: mark + 1 }))) continue;
    const inside = changesIn(changes, { start, end });
    const from = Math.min(start, inside[0]?.start ?? start);
    const to = Math.max(end, inside.at(-1)?.end ?? end);
    const previous = isApartFrom(settled, { start: from, end: to }) ? undefined : settled.pop();
    settled.push({ start: previous?.start ?? from, end: to });
  }
  const asOne = settled.map((stretch) => {
    const lines = appliedTo(before, changesIn(changes, stretch), stretch);
    return { ...stretch, lines };
  });
  return inOrder([...changes.filter((change) => isApartFrom(settled, change)), ...asOne]);
}

/** Whether somebody did to some lines what another change does, or wrote its lines right there. */
function hasDone(own: Change, change: Change): boolean {
  const [mine = '', theirs = ''] = [own, change].map(({ lines }) => ['', ...lines, ''].join('\n'));
  return change.start === change.end
    ? own.start <= change.start && change.start <= own.end && mine.includes(theirs)
    : isSameStretch(own, change) && mine === theirs;
}

/** From the first line on; at the same place the ones that were named first stay first. */
const inOrder = (changes: readonly Change[]) =>
  changes.toSorted((one, other) => one.start - other.start || one.end - other.end);

/** What was done to a line, or right above it. Who deletes a long text makes thousands of changes. */
const changesAt = (changes: readonly Change[], line: number) =>
  changes.slice(
    firstWhere(changes, ({ end }) => end >= line),
    firstWhere(changes, ({ start }) => start > line),
  );

function appliedTo(
  before: Lines,
  changes: readonly Change[],
  { start, end }: LineStretch = { start: 0, end: before.length },
): Lines {
  const parts: Lines[] = [];
  let done = start;
  let previous: Change | undefined;
  for (const change of inOrder(changes)) {
    const isSamePlace = previous && isSameStretch(previous, change);
    const written = isSamePlace ? oneAfterTheOther(parts.pop() ?? [], change.lines) : change.lines;
    parts.push(before.slice(done, change.start), written);
    previous = change;
    done = change.end;
  }
  return [...parts, before.slice(done, end)].flat();
}

/** The words of some lines, each with all that stands before it: in a new line also the marks of a quote. */
const wordsOf = (lines: Lines) =>
  ['', ...lines, '.'].join('\n').matchAll(/(\n[ \t\n>]*|[ \t]+)([^ \t\n]+)/g);

/** Whether a word still stands as it did, or only begins a line now, or does no more. */
function isSameGap(before: string, after: string): boolean {
  const [old, now] = [before.split('\n'), after.split('\n')];
  return old.length > 1 && now.length > 1
    ? old.at(-1) === now.at(-1) && now.length <= old.length
    : old.length <= 2 && now.length <= 2;
}

/** Whether lines only lost blanks and empty lines, or were wrapped at other words. */
function isOnlyTidied(before: Lines, after: Lines): boolean {
  const later = wordsOf(after);
  for (const [, gap = '', word] of wordsOf(before)) {
    const [, newGap = '', newWord] = later.next().value ?? [];
    if (word !== newWord || !isSameGap(gap, newGap)) return false;
  }
  return later.next().done === true;
}

/** What two people wrote at one place: the own lines come first, and what both wrote stands there once. */
function oneAfterTheOther(own: Lines, others: Lines): Lines {
  // Empty lines keep apart what stands above them, and a block of code is one thing.
  const [mine = [], theirs = []] = [own, others].map(
    (lines) =>
      `${lines.join('\n')}\n`.match(/\n*(?:[ \t]*(```|~~~)[^]*?\n[ \t]*\1.*|.+)\n+|\n+/g) ?? [],
  );
  const [lines = [], otherLines = []] = [mine, theirs].map((parts) => parts.map((p) => p.trim()));
  const parts: Lines[] = [];
  let done = 0;
  for (const { beforeEnd, afterStart, afterEnd } of hunksBetween(lines, otherLines)) {
    parts.push(mine.slice(done, beforeEnd), theirs.slice(afterStart, afterEnd));
    done = beforeEnd;
  }
  return [...parts, mine.slice(done)].flat().join('').slice(0, -1).split('\n');
}

/**
 * What two people made of one text, as a single text again. Where both changed the same lines the own
 * ones stay. What others only tidied up there is no loss: they will do it again.
 */
export function joinTexts(earlier: string, ownText: string, others: string): JoinedTexts {
  const texts = [earlier, ownText, others].map(withLineFeeds);
  const [before = [], mine = [], allTheirs = []] = texts.map(linesOf);
  // Nobody's words may come between half of the marks that Git left, here or there.
  const settled = conflictsIn(before);
  const conflicts = settled.length > 0 ? [] : conflictsIn(allTheirs);
  const theirs = withoutConflicts(allTheirs, conflicts);

  const ofOthers = withSettledAsOne(changesBetween(before, theirs), before, settled);
  const linesOfWords = [...before.keys()].filter((line) => before[line]?.trim() !== '');
  /** Where somebody took empty lines: as all that stand together look alike, any of them may be meant. */
  const emptyLinesAround = ({ start, end, lines }: Change): LineStretch | null => {
    if (lines.length > 0 || before[start]?.trim() !== '') return null;
    const above = linesOfWords[firstWhere(linesOfWords, (line) => line >= start) - 1] ?? -1;
    const below = linesOfWords[firstWhere(linesOfWords, (line) => line >= end)] ?? before.length;
    return { start: above + 1, end: below };
  };
  const isApart = (change: Change, changes: readonly Change[]) =>
    isApartFrom(changes, emptyLinesAround(change) ?? change);
  // Who writes among empty lines needs them, and those that both took are not taken twice.
  const written = ofOthers.filter(({ lines }) => lines.length > 0);
  const own = changesBetween(before, mine).filter(
    (change) => !emptyLinesAround(change) || isApart(change, written),
  );
  const missing = ofOthers.filter(
    (change) => !changesAt(own, change.start).some((other) => hasDone(other, change)),
  );
  const isWhole = missing.every(
    (change) =>
      isApart(change, own) || isOnlyTidied(before.slice(change.start, change.end), change.lines),
  );

  const result = appliedTo(before, [...own, ...missing.filter((change) => isApart(change, own))]);
  const joined = withConflicts(result, allTheirs, conflicts).join('\n');
  const [hadBreak, hasBreak, haveBreak] = texts.map(hasLastBreak);
  const endsWithBreak = hasBreak === hadBreak ? haveBreak : hasBreak;
  const text = joined.endsWith('\n') ? joined.slice(0, -1) : joined;
  return { text: endsWithBreak && joined ? `${text}\n` : text, isWhole };
}
