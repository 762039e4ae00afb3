import { type Hunk, hunksBetween, partedAtLinesThatStayed } from './hunks.js';

type Lines = readonly string[];
type Words = readonly string[];

/** Whether a change is small enough to compare each of its lines with all others. */
export function isComparable({ beforeStart, beforeEnd, afterStart, afterEnd }: Hunk): boolean {
  return (beforeEnd - beforeStart) * (afterEnd - afterStart) <= 10_000;
}

/** Chinese and Japanese have no blanks: there each character counts. */
const WORD = /[\u3040-\u9fff]|(?:(?![\u3040-\u9fff])[\p{L}\p{N}])+/gu;

const hasWords = (line: string) => /[\p{L}\p{N}]/u.test(line);

export const wordsOf = (lines: Lines): Words => lines.join('\n').match(WORD) ?? [];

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
export function likeness(before: Words, after: Words): number {
  const shared = before.length - wordsWithout(before, after).length;
  const isRewritten = shared > 0 && shared * 2 >= Math.min(before.length, after.length);
  return isRewritten ? (shared * 2) / (before.length + after.length) : 0;
}

/**
 * Whether each of more lines than are compared was rewritten in its place, as all boxes of a list are ticked.
 * They may only gain words, or only lose some: else they may have changed places, too.
 */
export function isRewrittenInPlace(before: Lines, after: Lines, hunk: Hunk): boolean {
  const { beforeStart, beforeEnd, afterStart, afterEnd } = hunk;
  if (isComparable(hunk) || beforeEnd - beforeStart !== afterEnd - afterStart) return false;
  const old = before.slice(beforeStart, beforeEnd).map((line) => wordsOf([line]));
  const now = after.slice(afterStart, afterEnd).map((line) => wordsOf([line]));
  const areIn = (some: readonly Words[], others: readonly Words[]) =>
    some.every((words, index) => wordsWithout(words, others[index] ?? []).length === 0);
  return areIn(old, now) || areIn(now, old);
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

/** Whether a paragraph was wrapped anew between two changes: both are one then. */
function haveWordsGoneOver(before: Lines, after: Lines, upper: Hunk, lower: Hunk): boolean {
  const [above, below] = [upper, lower].map(({ beforeStart, beforeEnd, afterStart, afterEnd }) => {
    const words = wordsOf(after.slice(afterStart, afterEnd));
    const gone = wordsWithout(wordsOf(before.slice(beforeStart, beforeEnd)), words);
    return { words, gone };
  });
  const [first, last] = [below?.words[0], above?.words.at(-1)];
  return (
    (first !== undefined && above?.gone.includes(first) === true) ||
    (last !== undefined && below?.gone.includes(last) === true)
  );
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
  if (!isComparable({ beforeStart, beforeEnd, afterStart, afterEnd })) return hunks;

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

  const isWrapped = parts.some((part, index) => {
    const next = parts[index + 1];
    return next?.afterStart === part.afterEnd && haveWordsGoneOver(before, after, part, next);
  });
  return isWrapped ? hunks : parts;
}

/** The changes between two texts, line by line as far as single lines were changed. */
export function lineChangesBetween(before: Lines, after: Lines): readonly Hunk[] {
  const groups: Hunk[][] = [];
  const hunks = hunksBetween(before, after).flatMap((hunk) =>
    partedAtLinesThatStayed(before, after, hunk),
  );
  for (const hunk of hunks) {
    const group = groups.at(-1);
    const between = before.slice(group?.at(-1)?.beforeEnd ?? 0, hunk.beforeStart);
    if (group && !between.some(hasWords)) group.push(hunk);
    else groups.push([hunk]);
  }
  return groups.flatMap((group) => cutAtRewrittenLines(before, after, group));
}
