import { expect, test } from 'vitest';
import {
  addFrontmatterFieldToSource,
  deleteFrontmatterLineFromSource,
  frontmatterFieldLines,
  frontmatterKeysFromSource,
  frontmatterLineForValue,
  linesDeletedWithField,
  readFrontmatterValue,
} from './frontmatter-edit.js';

test.each([
  ['# Plan\n', 'status', ' done ', '---\nstatus: done\n---\n\n# Plan\n'],
  ['---\r\ntype: a\r\n---\r\ntext', 'status', 'done', '---\ntype: a\nstatus: done\n---\ntext'],
  ['---\n---\n', ' status ', '', '---\nstatus: \n---\n'],
  ['---\nnever closed', 'status', 'done', '---\nstatus: done\n---\n\n---\nnever closed'],
  ['# Plan\n', 'my status', 'done', '# Plan\n'],
])('to %j the field %j is added', (source, key, value, expected) => {
  expect(addFrontmatterFieldToSource(source, key, value)).toBe(expected);
});

test('keys are those of the field lines in the block', () => {
  const source = '---\ntype: a\ntags:\n  - b: c\n# d: e\nowner-2:\ntype: f\n---\ng: h';
  expect(frontmatterKeysFromSource(source)).toEqual(['type', 'tags', 'owner-2', 'type']);
  expect(frontmatterKeysFromSource('---\ntype: a')).toEqual([]);
  expect(frontmatterKeysFromSource('type: a\n---\n')).toEqual([]);
});

const FIELDS = [
  '---',
  'title: a',
  'text: >',
  '  b',
  '',
  '  c',
  '',
  'tags:',
  '- d',
  '-',
  '---',
  '- e',
].join('\n');

test.each([
  [2, 2],
  [3, 6],
  [8, 10],
  [9, 9],
  [12, 12],
])('the field on line %i goes to line %i', (start, end) => {
  expect(frontmatterFieldLines(FIELDS, start)).toEqual({ start, end });
});

test('a deleted field takes all its lines with it', () => {
  const shorter = '---\ntitle: a\n\ntags:\n- d\n-\n---\n- e';
  expect(deleteFrontmatterLineFromSource(FIELDS, 3)).toBe(shorter);
  expect(deleteFrontmatterLineFromSource(shorter.replaceAll('\n', '\r\n'), 4)).toBe(
    '---\ntitle: a\n\n---\n- e',
  );
  for (const line of [0, 99, 1.5])
    expect(deleteFrontmatterLineFromSource('a\r\n', line)).toBe('a\r\n');
});

test('a comment inside a list does not end it', () => {
  const source = '---\ntags:\n- a\n# later\n- b\n# who\nowner: c\n---\n';
  expect(deleteFrontmatterLineFromSource(source, 2)).toBe('---\n# who\nowner: c\n---\n');
});

test('a line is made only for a key that can be one', () => {
  expect(frontmatterLineForValue(' a-b_1 ', ' c ')).toBe('a-b_1: c');
  expect(frontmatterLineForValue('a:b', 'c')).toBe('');
});

test.each([
  ['Plan: the second', '"Plan: the second"'],
  ['ends with:', '"ends with:"'],
  ['a #1 goal', '"a #1 goal"'],
  ['*', '"*"'],
  ['@ana', '"@ana"'],
  ['- a', '"- a"'],
  ['[draft] plan', '"[draft] plan"'],
  ['"It\'s": a plan', `'"It''s": a plan'`],
  ['http://a.b/c#d', 'http://a.b/c#d'],
  ['12:30', '12:30'],
  ['-5', '-5'],
  ['2026-12-31', '2026-12-31'],
  ['true', 'true'],
  ['[a, b]', '[a, b]'],
  ['"a: b"', '"a: b"'],
  ['', ''],
])('the value %j is written as %s', (value, written) => {
  expect(frontmatterLineForValue('title', value)).toBe(`title: ${written}`);
});

test.each([
  ['ann # leads', 'ann', 'bob', 'bob # leads'],
  ['# nobody yet', '', 'bob', 'bob # nobody yet'],
  ['"1.10" # as text', '1.10', '1.20', '"1.20" # as text'],
  ["'It''s open'", "It's open", "It's on", "'It''s on'"],
  [String.raw`"Say \"hi\""`, 'Say "hi"', 'Say "ho"', String.raw`"Say \"ho\""`],
  ['[a, "b # c"] # two', '[a, "b # c"]', '[a]', '[a] # two'],
  ["[#a, don't] # it's two", "[#a, don't]", '[b]', "[b] # it's two"],
  ['a#b', 'a#b', 'a#c', 'a#c'],
  ['#12', '#12', '#13', '"#13"'],
  ['our #1 goal', 'our #1 goal', 'our #2 goal', '"our #2 goal"'],
])('%j reads as %j, and with %j becomes %j', (written, text, value, expected) => {
  expect(readFrontmatterValue(written).text).toBe(text);
  expect(frontmatterLineForValue('key', value, written)).toBe(`key: ${expected}`);
});

test('a list that goes on in the next line is read at once, whatever its quotation marks', () => {
  const written = `[${"'don''t', ".repeat(25)}`.trim();
  expect(readFrontmatterValue(`${written} # more`).text).toBe(written);
});

test('the last field takes the block with it', () => {
  expect(linesDeletedWithField('---\na: 1\n  b\n---\n\ntext', 2)).toEqual({ start: 1, end: 5 });
  expect(linesDeletedWithField('---\na: 1\n# b\n---\ntext', 2)).toEqual({ start: 2, end: 2 });
});
