import { describe, expect, test } from 'vitest';
import {
  markdownTableBlockAtLines,
  normalizeMarkdownTableSelection,
  parseMarkdownTable,
  parseMarkdownTableRow,
} from './pipe-table.js';

function contents(line: string): string[] | undefined {
  return parseMarkdownTableRow(line)?.cells.map((cell) => cell.content);
}

describe('a table line', () => {
  test.each([
    ['| a | b |', ['a', 'b']],
    ['a | b', ['a', 'b']],
    ['a |', ['a']],
    ['|', ['']],
    ['||', ['']],
    ['| a || c |', ['a', '', 'c']],
    ['| `a|b` | c |', ['`a|b`', 'c']],
    ['| ``a`|b`` | c |', ['``a`|b``', 'c']],
    [String.raw`| a \| b | c |`, [String.raw`a \| b`, 'c']],
    [String.raw`| \`a | b\` |`, [String.raw`\`a`, String.raw`b\``]],
    ['| `a | b |', ['`a | b |']],
    ['no table', undefined],
    ['  ', undefined],
  ])('%j holds the cells %j', (line, expected) => {
    expect(contents(line)).toEqual(expected);
  });

  test.each(['  | a |  b\t|  ', '\ta | b  ', 'a||', '|'])(
    '%j can be put together again',
    (line) => {
      const row = parseMarkdownTableRow(line);
      const cells = row?.cells.map((cell) => cell.raw).join('|');
      expect(`${row?.prefix}${cells}${row?.suffix}`).toBe(line);
    },
  );

  test('tells where a cell stands and how it is padded', () => {
    expect(parseMarkdownTableRow('  |  a b\t| |')?.cells).toEqual([
      {
        column: 0,
        from: 3,
        to: 9,
        raw: '  a b\t',
        content: 'a b',
        leadingWhitespace: '  ',
        trailingWhitespace: '\t',
      },
      {
        column: 1,
        from: 10,
        to: 11,
        raw: ' ',
        content: '',
        leadingWhitespace: ' ',
        trailingWhitespace: ' ',
      },
    ]);
  });
});

describe('a table', () => {
  test('numbers the rows that readers see and leaves out the separator', () => {
    const table = parseMarkdownTable('| a | b | c | d |\n|---|:---:|---:|:---|\n| 1 | 2 | 3 | 4 |');
    expect(table).toMatchObject({
      newline: '\n',
      columnCount: 4,
      rowCount: 2,
      alignments: ['left', 'center', 'right', 'left'],
      separator: { lineIndex: 1 },
      visualRows: [
        { row: 0, kind: 'header', lineIndex: 0 },
        { row: 1, kind: 'body', lineIndex: 2 },
      ],
    });
  });

  test('keeps Windows line breaks', () => {
    const table = parseMarkdownTable('a | b\r\n--- | ---\r\n1 | 2');
    expect(table?.newline).toBe('\r\n');
    expect(table?.lines).toEqual(['a | b', '--- | ---', '1 | 2']);
  });

  test.each([
    ['one line', '| a |'],
    ['a line break at the end', '| a |\n|---|\n'],
    ['too few hyphens', '| a |\n|--|'],
    ['spaces between the hyphens', '| a |\n| - - - |'],
    ['a separator of another width', '| a | b |\n|---|'],
    ['a body row of another width', '| a | b |\n|---|---|\n| 1 |'],
  ])('is not read from a text with %s', (_reason, source) => {
    expect(parseMarkdownTable(source)).toBeNull();
  });
});

describe('a table among the lines of a document', () => {
  const lines = ['Text', '| a | b |', '|---|---|', '| 1 | 2 |', '| 3 |', '| 5 | 6 |'];

  test('ends before the first line of another shape', () => {
    expect(markdownTableBlockAtLines(lines, 1)).toMatchObject({
      endIndex: 3,
      source: '| a | b |\n|---|---|\n| 1 | 2 |',
      table: { rowCount: 2 },
    });
  });

  test.each([0, 2, 5, 6, -1, 1.5])('does not start at line %d', (index) => {
    expect(markdownTableBlockAtLines(lines, index)).toBeNull();
  });
});

test('a selection is a rectangle inside the table, whichever corner came first', () => {
  const table = { rowCount: 3, columnCount: 4 };
  const corners = { anchorRow: 2, anchorColumn: 1, focusRow: 0, focusColumn: 3 };
  expect(normalizeMarkdownTableSelection(corners, table)).toEqual({
    ...corners,
    minRow: 0,
    maxRow: 2,
    minColumn: 1,
    maxColumn: 3,
  });
  for (const outside of [
    { focusColumn: 4 },
    { anchorRow: 3 },
    { focusRow: -1 },
    { focusRow: 0.5 },
  ]) {
    expect(normalizeMarkdownTableSelection({ ...corners, ...outside }, table)).toBeNull();
  }
  expect(normalizeMarkdownTableSelection(null, table)).toBeNull();
});

test.each([
  ['pipes', '|'],
  ['backticks', '`'],
  ['spaces between texts', ' '],
])('a megabyte of %s takes time that grows with its length', (_name, character) => {
  const line = `|x${character.repeat(2 ** 20)}x|`;
  const start = process.cpuUsage();
  markdownTableBlockAtLines([line, line], 0);
  expect(process.cpuUsage(start).user).toBeLessThan(2_000_000);
});
