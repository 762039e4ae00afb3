import { hunksBetween } from '../../../public/hunks.js';

interface ChangedWords {
  readonly deleted: number;
  readonly written: number;
  /** All words of the earlier text. */
  readonly earlier: number;
}

const wordsOf = (text: string) => text.split(/\s+/).filter(Boolean);

/** How many words of a text were deleted, and how many written, to make another one of it. */
export function countChangedWords(before: string, after: string): ChangedWords {
  const words = wordsOf(before);
  let [deleted, written] = [0, 0];
  for (const hunk of hunksBetween(words, wordsOf(after))) {
    deleted += hunk.beforeEnd - hunk.beforeStart;
    written += hunk.afterEnd - hunk.afterStart;
  }
  return { deleted, written, earlier: words.length };
}

/** Which words of a text another one lacks, by their numbers. */
export function missingWords(text: string, other: string): ReadonlySet<number> {
  const missing = new Set<number>();
  for (const { beforeStart, beforeEnd } of hunksBetween(wordsOf(text), wordsOf(other))) {
    for (let word = beforeStart; word < beforeEnd; word += 1) missing.add(word);
  }
  return missing;
}
