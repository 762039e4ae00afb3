import type { ChangeDesc, ChangeSet } from '@codemirror/state';
import { type Hunk, stretchBetween } from '../../../public/hunks.js';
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

/** The one stretch that holds all changes; without any it ends before it begins. */
export function stretchOfChanges(changes: ChangeDesc): Hunk {
  let [beforeStart, beforeEnd, afterStart, afterEnd] = [changes.length, 0, changes.newLength, 0];
  changes.iterChangedRanges((fromA, toA, fromB, toB) => {
    beforeStart = Math.min(beforeStart, fromA);
    afterStart = Math.min(afterStart, fromB);
    [beforeEnd, afterEnd] = [toA, toB];
  });
  return { beforeStart, beforeEnd, afterStart, afterEnd };
}

/** Whether two changes of one text touch each other. */
export function touches(changes: ChangeDesc, other: ChangeDesc): boolean {
  let isTouched = false;
  other.iterChangedRanges((from, to) => {
    isTouched ||= changes.touchesRange(from, to) !== false;
  });
  return isTouched;
}

/** The one stretch in which two texts differ, so that a cursor outside of it stays where it is. */
export function minimalDocumentChange(currentValue: string, nextValue: string): TextReplacement {
  const { beforeStart: from, beforeEnd: to, afterEnd } = stretchBetween(currentValue, nextValue);
  return { from, to, insert: nextValue.slice(from, afterEnd) };
}
