import type { ChangeSet } from '@codemirror/state';
import { stretchBetween } from '../../../public/hunks.js';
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
  const { beforeStart: from, beforeEnd: to, afterEnd } = stretchBetween(currentValue, nextValue);
  return { from, to, insert: nextValue.slice(from, afterEnd) };
}
