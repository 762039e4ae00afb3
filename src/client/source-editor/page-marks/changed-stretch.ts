import type { ChangeDesc, Text } from '@codemirror/state';
import {
  compareDocumentLines,
  type DocumentChangeModel,
} from '../../../../public/document-changes.js';
import { stretchOfChanges } from '../text-changes.js';

/** How many lines two texts share at their beginnings and, behind these, at their ends. */
export interface CommonLines {
  readonly head: number;
  readonly tail: number;
}

export const NO_COMMON_LINES: CommonLines = { head: 0, tail: 0 };

/** The lines of a text; a line break at its end begins none. */
function countLines(text: Text): number {
  return text.line(text.lines).text === '' ? text.lines - 1 : text.lines;
}

/** What surely is left of a text's common lines after a change of it. */
export function commonLinesAfter(
  { head, tail }: CommonLines,
  changes: ChangeDesc,
  text: Text,
): CommonLines {
  const { beforeStart, beforeEnd } = stretchOfChanges(changes);
  return {
    head: Math.min(head, text.lineAt(beforeStart).number - 1),
    tail: Math.max(0, Math.min(tail, countLines(text) - text.lineAt(beforeEnd).number)),
  };
}

/** Finds all common lines; those that are known already are not compared again. */
export function findCommonLines(one: Text, other: Text, known: CommonLines): CommonLines {
  const [oneLines, otherLines] = [countLines(one), countLines(other)];
  const isSame = (line: number, otherLine: number) =>
    one.line(line).text === other.line(otherLine).text;
  const shorter = Math.min(oneLines, otherLines);
  let { head } = known;
  while (head < shorter && isSame(head + 1, head + 1)) head += 1;
  let tail = Math.min(known.tail, shorter - head);
  while (tail < shorter - head && isSame(oneLines - tail, otherLines - tail)) tail += 1;
  return { head, tail };
}

/** The changes of a stretch, which counts its lines and offsets from its own start. */
export interface ChangedStretch {
  readonly model: DocumentChangeModel;
  readonly linesBefore: number;
  readonly start: number;
}

function linesBetween(text: Text, first: number, last: number): readonly string[] {
  return first > last ? [] : text.slice(text.line(first).from, text.line(last).to).toJSON();
}

/** Compares what lies between the common lines: from key to key that is little of a long document. */
export function compareStretch(
  baseline: Text,
  current: Text,
  { head, tail }: CommonLines,
): ChangedStretch {
  // Deleted lines are marked at the line beside them, so one common line on each side belongs to it.
  const linesBefore = Math.max(0, head - 1);
  const linesBehind = Math.max(0, tail - 1);
  const stretchOf = (text: Text) =>
    linesBetween(text, linesBefore + 1, countLines(text) - linesBehind);
  const { from: start } = current.line(linesBefore + 1);
  const end = tail === 0 ? current.length : current.line(countLines(current) - linesBehind).to + 1;
  const model = compareDocumentLines(stretchOf(baseline), stretchOf(current), end - start);
  return { model, linesBefore, start };
}
