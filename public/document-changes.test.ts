import { expect, test } from 'vitest';
import {
  changedOutlineTargets,
  createDocumentChangeModel,
  emptyDocumentChangeModel,
  sourceRangeHasChanged,
} from './document-changes.js';

const changes = (baselineSource: string, currentSource: string) =>
  createDocumentChangeModel({ baselineSource, currentSource });

test.each([
  ['a\r\nb\r', 'a\nb', 'unchanged 1, unchanged 2', []],
  ['', 'a\n\nb', 'added, added, added', [1, 2, 3]],
  ['a\nc', 'a\nb\nc', 'unchanged 1, added, unchanged 2', [2]],
  ['a\nb\nc', 'a\nc', 'unchanged 1, unchanged 3', [2]],
  ['a\nb\nc\nd', 'a\nx\nd', 'unchanged 1, modified 2, unchanged 4', [2, 3]],
  ['a\nb', 'x\ny\nb', 'modified 1, added, unchanged 2', [1, 2]],
  ['1. a\n2. b', '1. x\n2. a\n3. b', 'added, modified 1, modified 2', [1, 2, 3]],
  ['a\nb', '', '', [1]],
])('from %j to %j the lines are %s', (baseline, current, lines, changedLines) => {
  const model = changes(baseline, current);
  const states = model.currentLines.map(({ kind, baselineLine }) =>
    baselineLine === null ? kind : `${kind} ${baselineLine}`,
  );
  expect(states.join(', ')).toBe(lines);
  expect(model.changedLines).toEqual(changedLines);
  expect(model.changed).toBe(changedLines.length > 0);
});

test('a modified line tells its new and its lost characters', () => {
  const model = changes('one\nhello my 😀', 'one\nhelp my 😁');
  expect(model.textRanges).toEqual([
    { from: 7, to: 8, line: 2, kind: 'modified' },
    { from: 12, to: 14, line: 2, kind: 'modified' },
  ]);
  expect(model.inlineDeletions).toEqual([
    { at: 7, text: 'lo', line: 2, baselineLine: 2 },
    { at: 12, text: '😀', line: 2, baselineLine: 2 },
  ]);
});

test('other words are one change, whatever letters they share with the earlier ones', () => {
  const { inlineDeletions } = changes('A pen is like a pin.', 'A pen resembles a pin.');
  expect(inlineDeletions).toMatchObject([{ at: 6, text: 'is like' }]);
});

test('a line that only got longer has lost nothing', () => {
  const { hasDeletions } = changes('We ship it.', 'We will ship the whole thing with it.');
  expect(hasDeletions).toBe(false);
});

test('added lines are new as a whole, without their line break', () => {
  expect(changes('a', 'a\nbcd\n\n').textRanges).toEqual([
    { from: 2, to: 5, line: 2, kind: 'added' },
  ]);
});

test.each([
  ['a\nb\nc', 'a\nc', { beforeLine: 2, at: 2, lines: [{ number: 2, text: 'b' }] }],
  [
    'a\nb\n\n',
    'a\n',
    {
      beforeLine: 2,
      at: 2,
      lines: [
        { number: 2, text: 'b' },
        { number: 3, text: '' },
      ],
    },
  ],
  ['a', '', { beforeLine: 1, at: 0, lines: [{ number: 1, text: 'a' }] }],
])('from %j to %j whole lines are gone', (baseline, current, deletion) => {
  const model = changes(baseline, current);
  expect(model.lineDeletions).toEqual([deletion]);
  expect(model.hasDeletions).toBe(true);
});

test('a stretch with too many changes pairs its lines by position', () => {
  const numbers = (count: number, sign: string) =>
    Array.from({ length: count }, (_, index) => `${sign}${index}`);
  const baseline = ['same', ...numbers(300, 'a'), 'kept', ...numbers(10, 'b'), 'same'];
  const current = ['same', 'kept', ...numbers(300, 'c'), 'same'];
  const { currentLines, lineDeletions } = changes(baseline.join('\n'), current.join('\n'));
  expect(currentLines[1]).toEqual({ line: 2, baselineLine: 2, kind: 'modified' });
  expect(lineDeletions.map(({ beforeLine, lines }) => [beforeLine, lines.length])).toEqual([
    [303, 10],
  ]);
});

test('in a long text only the lines are changed in which a term was replaced', () => {
  const baseline = Array.from({ length: 900 }, (_, line) => (line % 3 ? `${line}` : `old ${line}`));
  const { changedLines } = changes(
    baseline.join('\n'),
    baseline.join('\n').replaceAll('old', 'new'),
  );
  expect(changedLines).toHaveLength(300);
});

test('a heading is not changed when somebody writes hundreds of lines around it', () => {
  const written = Array.from({ length: 600 }, (_, line) => `${line}`);
  const { currentLines } = changes(
    'Aims?\n# Methods\nResults?',
    written.toSpliced(300, 0, '# Methods').join('\n'),
  );
  expect(currentLines[300]).toEqual({ line: 301, baselineLine: 2, kind: 'unchanged' });
});

test('hundreds of clauses only get other numbers when one is put in above them', () => {
  const contract = (clauses: readonly string[]) =>
    clauses.map((clause, index) => `${index + 1}. ${clause}`).join('\n\n');
  const clauses = Array.from({ length: 400 }, (_, index) =>
    index % 40 < 2 ? 'Omitted' : `Clause about ${index}`,
  );
  const { inlineDeletions } = changes(contract(clauses), contract(['Another one', ...clauses]));
  expect(inlineDeletions.filter(({ text }) => !/^\d+$/.test(text))).toEqual([]);
});

test('without a baseline nothing is changed', () => {
  const model = createDocumentChangeModel({ currentSource: 'a', available: false });
  expect(model).toEqual(emptyDocumentChangeModel());
});

test('a range is changed when one of its lines is', () => {
  const model = changes('a\nb\nc\nd', 'a\nb\nx\nd');
  expect(sourceRangeHasChanged(model, 4, 2)).toBe(true);
  expect(sourceRangeHasChanged(model, 3)).toBe(true);
  expect(sourceRangeHasChanged(model, 1, 2)).toBe(false);
  expect(sourceRangeHasChanged(model, 1, 4.5)).toBe(false);
});

test('changed lines belong to the heading above them', () => {
  const heading = { title: '', level: 2, depth: 1 };
  const items = [
    { ...heading, id: 'a', sourceLine: 5 },
    { ...heading, id: 'unplaced' },
    { ...heading, id: 'b', sourceLine: 9 },
  ];
  expect(changedOutlineTargets(items, [9, 20])).toEqual({
    targetIds: ['b'],
    beforeFirstHeading: false,
  });
  expect(changedOutlineTargets(items, [4, 5, 6])).toEqual({
    targetIds: ['a'],
    beforeFirstHeading: true,
  });
  expect(changedOutlineTargets([], [1]).beforeFirstHeading).toBe(true);
});
