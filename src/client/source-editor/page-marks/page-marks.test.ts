import { Text } from '@codemirror/state';
import type { DecorationSet } from '@codemirror/view';
import { expect, test } from 'vitest';
import { buildRemoteMergeHighlightDecorations } from './merge-light.js';
import { buildDocumentSearchDecorations } from './search-marks.js';

const doc = Text.of(['one', 'two', 'three']);

function rangesOf(decorations: DecorationSet): unknown[] {
  const ranges: unknown[] = [];
  decorations.between(0, doc.length, (from, to, { spec }) => {
    ranges.push([from, to, spec.class]);
  });
  return ranges;
}

test('marks the matches that lie in the text', () => {
  const matches = [
    { from: 0, to: 3 },
    { from: 4, to: 5 },
    { from: 12, to: 99 },
  ];
  expect(rangesOf(buildDocumentSearchDecorations(doc, { matches, activeIndex: 1 }))).toEqual([
    [0, 3, 'cm-document-search-match'],
    [4, 5, 'cm-document-search-match is-active'],
  ]);
});

test.each([
  ['a line break at its end', { from: 1, to: 4 }, [0, 4]],
  ['an end behind the text', { from: 9, to: 99 }, [8]],
  ['nothing', null, []],
])('lights the lines of a merge with %s', (_name, range, lines) => {
  const lit = rangesOf(buildRemoteMergeHighlightDecorations(doc, range));
  expect(lit).toEqual(lines.map((from) => [from, from, 'cm-remote-merge-highlight']));
});
