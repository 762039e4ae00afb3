import { hunksBetween } from '../../../public/document-changes.js';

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
