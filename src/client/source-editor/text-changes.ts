import type { ChangeSet } from '@codemirror/state';
import type { TextRange } from '../../types/source-lines.js';

/** A stretch of a text and what takes its place. */
export interface TextReplacement extends TextRange {
  readonly insert: string;
}

export function replacementsOf(changes: ChangeSet): readonly TextReplacement[] {
  const replacements: TextReplacement[] = [];
  changes.iterChanges((from, to, _fromB, _toB, inserted) => {
    replacements.push({ from, to, insert: inserted.toString() });
  });
  return replacements;
}

/** The one stretch in which two texts differ, so that a cursor outside of it stays where it is. */
export function minimalDocumentChange(currentValue: string, nextValue: string): TextReplacement {
  const shorter = Math.min(currentValue.length, nextValue.length);
  let from = 0;
  while (from < shorter && currentValue.charCodeAt(from) === nextValue.charCodeAt(from)) from += 1;
  let [to, nextTo] = [currentValue.length, nextValue.length];
  while (
    to > from &&
    nextTo > from &&
    currentValue.charCodeAt(to - 1) === nextValue.charCodeAt(nextTo - 1)
  ) {
    to -= 1;
    nextTo -= 1;
  }
  return { from, to, insert: nextValue.slice(from, nextTo) };
}
