import { ChangeSet, Text } from '@codemirror/state';
import { minimalDocumentChange } from '../text-changes.js';

/** Brings what was typed into an open cell together with what others made of the cell meanwhile. */
export function mergedCellText(opened: string, typed: string, present: string): string {
  if (present === opened || present === typed) return typed;
  const own = minimalDocumentChange(opened, typed);
  const theirs = minimalDocumentChange(opened, present);
  // Both replaced the same words: nobody but the writer can tell which ones stay.
  if (own.from < theirs.to && theirs.from < own.to) return `${present} ${typed}`;
  const { length } = opened;
  const ownChange = ChangeSet.of(own, length).map(ChangeSet.of(theirs, length));
  return ownChange.apply(Text.of([present])).toString();
}
