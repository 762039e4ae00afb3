import { expect, test } from 'vitest';
import {
  shouldIgnoreWatchedChange,
  sourceLineForPreviewSync,
  sourceLineFromPreviewScroll,
  syncLabelForState,
  withLineBreaksOf,
} from './source-sync.js';

test.each([
  ['source', 'a', 'a', true],
  ['live', 'a', 'b', false],
  ['live', '', '', false],
  ['preview', 'a', 'a', false],
] as const)(
  'in %s mode, the change to %j after writing %j is an echo: %s',
  (mode, hash, last, echo) => {
    const change = { currentMode: mode, watchedHash: hash, lastWrittenHash: last };
    expect(shouldIgnoreWatchedChange(change)).toBe(echo);
  },
);

test('only a failed save has a label', () => {
  expect(syncLabelForState('error', 'en')).toBe('Sync failed');
  expect(syncLabelForState('error')).toBe('同步失败');
  expect(syncLabelForState('external', 'en')).toBe('');
});

test.each([
  [7, [9, 1, 5], 5],
  [0, [9, 1, 5], 1],
  [7, [], null],
  [7.5, [1], null],
])(
  'for the source line %d and the preview lines %j, the preview goes to %s',
  (line, lines, target) => {
    expect(sourceLineForPreviewSync(line, lines)).toBe(target);
  },
);

test('the editor follows the first block below the top of the preview', () => {
  const lineRects = [
    { line: 9, top: 300 },
    { line: 1, top: -50 },
    { line: Number.NaN, top: 120 },
    { line: 5, top: 100 },
  ];
  const lineAt = (contentTop: number) => sourceLineFromPreviewScroll({ contentTop, lineRects });
  expect([-80, 100, 101, 900].map(lineAt)).toEqual([1, 5, 9, 9]);
  expect(sourceLineFromPreviewScroll({ contentTop: 0, lineRects: [] })).toBeNull();
});

test.each([
  ['a\nb\n', 'a\nB\n', 'a\nB\n'],
  ['a\r\nb\r\n', 'a\nnew\nb\n', 'a\r\nnew\r\nb\r\n'],
  ['a\r\nb\nc\rd', 'a\nb\nC\nd\n', 'a\r\nb\nC\r\nd\r\n'],
  ['a\r\n\r\na\r\n', 'a\n\na\n\na', 'a\r\n\r\na\r\n\r\na'],
  ['a\r\n', '', ''],
])('a file %j keeps its line breaks when its text becomes %j', (file, text, saved) => {
  expect(withLineBreaksOf(file, text)).toBe(saved);
});
