import { type Hunk, hunksBetween } from './document-changes.js';

type Lines = readonly string[];
type Words = readonly string[];

/** With more pairs of lines than these, nobody rewrote single lines. */
const MAX_PAIRS = 10_000;

/** Chinese and Japanese have no blanks: there each character counts. */
const WORD = /[\u3040-\u9fff]|(?:(?![\u3040-\u9fff])[\p{L}\p{N}])+/gu;

const hasWords = (line: string) => /[\p{L}\p{N}]/u.test(line);

const wordsOf = (lines: Lines): Words => lines.join('\n').match(WORD) ?? [];

/** What is left of some words without others, each taken away as often as it stands there. */
function wordsWithout(words: Words, others: Words): Words {
  const counts = new Map<string, number>();
  for (const word of others) counts.set(word, (counts.get(word) ?? 0) + 1);
  return words.filter((word) => {
    const count = counts.get(word) ?? 0;
    counts.set(word, count - 1);
    return count <= 0;
  });
}

/** How much two lines have in common, up to 1; 0 when neither is the other one rewritten. */
function likeness(before: Words, after: Words): number {
  const shared = before.length - wordsWithout(before, after).length;
  const isRewritten = shared * 2 > Math.min(before.length, after.length);
  return isRewritten ? (shared * 2) / (before.length + after.length) : 0;
}

/** Which lines of a stretch were rewritten to which, in order: those that have most in common. */
function rewrittenLines(before: Lines, after: Lines): readonly (readonly [number, number])[] {
  const [old, now] = [before, after].map((lines) => lines.map((line) => wordsOf([line])));
  if (!old || !now) return [];
  const width = now.length + 1;
  const best = new Float64Array((old.length + 1) * width);
  const at = (line: number, later: number) => best[line * width + later] ?? 0;
  const asPair = (line: number, later: number) => {
    // Any two empty lines are alike: they decide only where no words do.
    const isSame = before[line] === after[later];
    const alike = likeness(old[line] ?? [], now[later] ?? []) || (isSame ? 0.01 : 0);
    return alike && alike + at(line + 1, later + 1);
  };
  for (let line = old.length - 1; line >= 0; line -= 1) {
    for (let later = now.length - 1; later >= 0; later -= 1) {
      const apart = Math.max(at(line + 1, later), at(line, later + 1));
      best[line * width + later] = Math.max(apart, asPair(line, later));
    }
  }
  const pairs: (readonly [number, number])[] = [];
  let [line, later] = [0, 0];
  while (line < old.length && later < now.length && at(line, later) > 0) {
    if (at(line, later) === asPair(line, later)) {
      pairs.push([line, later]);
      line += 1;
      later += 1;
    } else if (at(line, later) === at(line + 1, later)) line += 1;
    else later += 1;
  }
  return pairs;
}

/** Lines that went, one by one. */
function deletedLines(hunk: Hunk): readonly Hunk[] {
  if (hunk.afterStart < hunk.afterEnd) return [hunk];
  return Array.from({ length: hunk.beforeEnd - hunk.beforeStart }, (_, index) => ({
    ...hunk,
    beforeStart: hunk.beforeStart + index,
    beforeEnd: hunk.beforeStart + index + 1,
  }));
}

/**
 * Changes that stand close together, cut at the lines that were rewritten. They stay as they are where
 * that is not clear.
 */
function cutAtRewrittenLines(before: Lines, after: Lines, hunks: readonly Hunk[]): readonly Hunk[] {
  const [first, last] = [hunks[0], hunks.at(-1)];
  if (!first || !last) return [];
  const { beforeStart, afterStart } = first;
  const { beforeEnd, afterEnd } = last;
  const pairCount = (beforeEnd - beforeStart) * (afterEnd - afterStart);
  if (pairCount <= 1 || pairCount > MAX_PAIRS) return hunks;

  const parts: Hunk[] = [];
  let rest = { beforeStart, afterStart };
  const cut = (beforeAt: number, afterAt: number) => {
    const part = { ...rest, beforeEnd: beforeAt, afterEnd: afterAt };
    const [old, now] = [
      before.slice(rest.beforeStart, beforeAt),
      after.slice(rest.afterStart, afterAt),
    ];
    if (old.length !== now.length || old.join('\n') !== now.join('\n')) parts.push(part);
    rest = { beforeStart: beforeAt, afterStart: afterAt };
  };
  const pairs = rewrittenLines(
    before.slice(beforeStart, beforeEnd),
    after.slice(afterStart, afterEnd),
  );
  for (const [line, later] of pairs) {
    cut(beforeStart + line, afterStart + later);
    cut(beforeStart + line + 1, afterStart + later + 1);
  }
  cut(beforeEnd, afterEnd);

  // In a paragraph that was wrapped anew, words went from line to line: it stays one change.
  const words = parts.map((part) => ({
    old: wordsOf(before.slice(part.beforeStart, part.beforeEnd)),
    now: wordsOf(after.slice(part.afterStart, part.afterEnd)),
  }));
  const gone = words.flatMap(({ old, now }) => wordsWithout(old, now));
  const come = words.flatMap(({ old, now }) => wordsWithout(now, old));
  const hasMovedWords = wordsWithout(gone, come).length < gone.length;
  return hasMovedWords ? hunks : parts;
}

/** The changes between two texts, line by line as far as single lines were changed. */
export function lineChangesBetween(before: Lines, after: Lines): readonly Hunk[] {
  const groups: Hunk[][] = [];
  for (const hunk of hunksBetween(before, after)) {
    const group = groups.at(-1);
    const between = before.slice(group?.at(-1)?.beforeEnd ?? 0, hunk.beforeStart);
    if (group && !between.some(hasWords)) group.push(hunk);
    else groups.push([hunk]);
  }
  return groups.flatMap((group) => cutAtRewrittenLines(before, after, group)).flatMap(deletedLines);
}

interface LineStretch {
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
