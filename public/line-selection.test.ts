import { expect, test } from 'vitest';
import {
  formatLineRange,
  formatLineReference,
  hashFromLines,
  lineFromGutterPoint,
  linesAfterEdit,
  parseLineHash,
  selectionForSourceRange,
  sourceLinesFromMarkdown,
} from './line-selection.js';

test.each([
  ['', ['']],
  ['a\r\nb\rc\n', ['a', 'b', 'c']],
  ['a\n\n\n', ['a', '', '']],
])('the lines of %j are %j', (source, texts) => {
  expect(sourceLinesFromMarkdown(source)).toEqual(
    texts.map((text, index) => ({ number: index + 1, text })),
  );
});

test('line numbers are written as runs', () => {
  expect(formatLineRange([5, 3, 4, 3, 10, 9])).toBe('3-5,9-10');
  expect(formatLineRange([])).toBe('');
});

test.each([
  [{ start: 8, end: 6 }, [6, 7, 8], 8],
  [{ start: 10, extend: true }, [5, 6, 7, 8, 9, 10], 5],
  [{ start: 1, extend: true }, [1, 2, 3, 4, 5], 5],
  [{ start: 7, extend: true, selectionAnchor: null }, [7], 7],
  [{ start: 5, end: 6, toggle: true }, [3, 4, 5, 6], 6],
  [{ start: 4, end: 5, toggle: true }, [3], 5],
  [{ start: Number.NaN }, [3, 4, 5], 5],
])('with the lines 3 to 5 selected, the click %j selects %j', (click, lines, anchor) => {
  const selection = { selectedLines: new Set([3, 4, 5]), selectionAnchor: 5 };
  expect(selectionForSourceRange({ ...selection, ...click })).toEqual({
    selectedLines: lines,
    selectionAnchor: anchor,
  });
});

test('a fragment names one run of lines', () => {
  expect([[4], [4, 5, 6], [4, 6], []].map(hashFromLines)).toEqual(['#L4', '#L4-L6', '', '']);
});

test.each([
  ['#L12', [12]],
  ['#L3-5', [3, 4, 5]],
  ['#L9-L08', [8, 9]],
  ['#L18-L999999999999', [18, 19, 20]],
  ['#L0-L1', [1]],
  ['#L21', []],
  ['#l3', []],
  ['#L3-', []],
  ['#L3-L', []],
  ['L3', []],
])('in a document of 20 lines, %s selects %j', (hash, lines) => {
  expect(parseLineHash(hash, 20)).toEqual(lines);
});

test('a fragment names lines without its document, too', () => {
  expect(parseLineHash('#L3-5')).toEqual([3, 4, 5]);
  expect(parseLineHash('#L1-L999999999999')).toHaveLength(100_000);
});

test.each([
  [1, 15, null],
  [2, 15, 1],
  [68, 15, 1],
  [69, 15, null],
  [20, 24, 1],
  [20, 27, 2],
  [20, 900, 2],
])('a click at %i, %i means the line %s', (x, y, line) => {
  const buttonRects = [
    { line: Number.NaN, left: 0, right: 900, top: 0, bottom: 900 },
    { line: 1, left: 10, right: 40, top: 10, bottom: 20 },
    { line: 2, left: 12, right: 44, top: 30, bottom: 40 },
  ];
  expect(lineFromGutterPoint({ x, y, buttonRects })).toBe(line);
  expect(lineFromGutterPoint({ x, y })).toBeNull();
});

test('copied lines say where they stand', () => {
  const sourceLines = sourceLinesFromMarkdown('\n\n# Title\n\n');
  expect(formatLineReference({ path: 'docs/a.md', selectedLines: [12, 4, 3], sourceLines })).toBe(
    '> 3 | # Title\n> 4 |\n> 12 |\n\nSource: docs/a.md:3-4,12\n\n',
  );
  expect(formatLineReference({ path: 'docs/a.md', selectedLines: [], sourceLines })).toBe('');
});

test.each([
  ['a\nb\nc', 'a\nnew\nb\nc', [1, 2, 3], [1, 3, 4]],
  ['a\nb\nc', 'a\nB\nc', [2, 3], [2, 3]],
  ['a\nb\nc', 'a\nc', [2, 3], [2]],
  ['a\n\n\nb', 'a\n\nb', [4], [3]],
  ['a\nb\nc\nd', 'new\na\nb\nc\nD', [2, 4], [3, 5]],
])('when %j becomes %j, the selected lines %j are %j', (before, after, lines, moved) => {
  expect(linesAfterEdit(lines, before, after)).toEqual(moved);
});

test('selected lines stay with their text when a program changes hundreds of others', () => {
  const before = Array.from({ length: 1200 }, (_, index) => `line ${index + 1}`);
  const after = before.flatMap((line, index) => (index % 2 ? [line] : ['new', `${line}!`]));
  expect(linesAfterEdit([600], before.join('\n'), after.join('\n'))).toEqual([900]);
});
