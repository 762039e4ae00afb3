import { ChangeSet, Text } from '@codemirror/state';
import { expect, test } from 'vitest';
import { compareDocumentLines, linesOf } from '../../../../public/document-changes.js';
import {
  commonLinesAfter,
  compareStretch,
  findCommonLines,
  NO_COMMON_LINES,
} from './changed-stretch.js';

const textOf = (source: string) => Text.of(source.split('\n'));

/** What the comparison of the whole texts says, in the terms that the editor draws. */
function drawn(baseline: string, current: string) {
  const model = compareDocumentLines(linesOf(baseline), linesOf(current), current.length);
  return {
    changedLines: model.changedLines,
    textRanges: model.textRanges.map(({ from, to, kind }) => [from, to, kind]),
    deletions: model.lineDeletions.map(({ at, lines }) => [at, lines.map(({ text }) => text)]),
    isBehindAll: model.lineDeletions.map(({ beforeLine }) => beforeLine > linesOf(current).length),
  };
}

test('a stretch has the same changes as the whole document, also from change to change', () => {
  const baseline = 'a\n\nb\nb\n\nc\n';
  const changes: readonly (readonly [from: number, to: number, insert: string])[] = [
    [0, 0, 'x'],
    [0, 1, ''],
    [3, 5, ''],
    [3, 3, 'b\n'],
    [2, 2, '\n\n'],
    [10, 11, ''],
    [0, 3, ''],
    [5, 8, ''],
    [0, 5, ''],
    [0, 0, 'c'],
    [1, 1, '\n'],
    [0, 0, baseline],
    [baseline.length, baseline.length + 2, ''],
  ];
  let current = baseline;
  let common = findCommonLines(textOf(baseline), textOf(current), NO_COMMON_LINES);
  for (const [from, to, insert] of changes) {
    const change = ChangeSet.of({ from, to, insert }, current.length);
    const known = commonLinesAfter(common, change, textOf(current));
    current = current.slice(0, from) + insert + current.slice(to);
    common = findCommonLines(textOf(baseline), textOf(current), known);
    expect(common).toEqual(findCommonLines(textOf(baseline), textOf(current), NO_COMMON_LINES));

    const stretch = compareStretch(textOf(baseline), textOf(current), common);
    const { model, linesBefore, start } = stretch;
    expect({
      changedLines: model.changedLines.map((line) => line + linesBefore),
      textRanges: model.textRanges.map((range) => [
        range.from + start,
        range.to + start,
        range.kind,
      ]),
      deletions: model.lineDeletions.map(({ at, lines }) => [
        at + start,
        lines.map(({ text }) => text),
      ]),
      isBehindAll: model.lineDeletions.map(
        ({ beforeLine }) => beforeLine > model.currentLines.length,
      ),
    }).toEqual(drawn(baseline, current));
  }
});
