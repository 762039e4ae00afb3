import { describe, expect, test } from 'vitest';
import { columnLayout } from './column-layout.js';
import { tableLayoutAttributes } from './table-layout.js';

describe('a column', () => {
  test.each([
    ['Score', ['12', '-7.5%', '¥1,200 万'], 'number', 108],
    ['Sum', ['1,234,567.89'], 'number', 129],
    ['Day', ['2024-01-05', '2024/1/6', '3-4'], 'date', 132],
    ['Status', ['done', 'done', 'open', 'done'], 'token', 108],
    ['Name', ['alpha', 'beta'], 'text', 96],
    ['备注', ['x'], 'detail', 268],
    ['Total', ['a=b'], 'text', 96],
    ['Total', ['=a+b'], 'detail', 268],
    ['id', ['x'.repeat(80)], 'hardToken', 361],
    ['Notes', [Array(18).fill('word').join(' ')], 'longText', 314],
    ['', ['abc', '1', '2'], 'text', 96],
    ['1', ['1', '1'], 'number', 108],
    ['Empty', [], 'text', 96],
  ])('%j with %j is laid out as %s', (header, values, kind, width) => {
    expect(columnLayout(header, [header, ...values])).toMatchObject({ kind, width });
  });
});

function columnsOf(count: number, ...texts: string[]): string[][] {
  return Array.from({ length: count }, () => texts);
}

const LONG_TEXT = 'Adds two values and gives the sum of both of them, whatever their type may be';
const LONG_WORDS = Array<string>(4).fill('internationalisation');

describe('a table', () => {
  test('shares out its extra width, more of it to texts', () => {
    const names = ['Name', 'Score'];
    const cellsByColumn = [
      ['Name', 'alpha', 'beta'],
      ['Score', '12', '7'],
    ];
    const layout = {
      mode: 'fit',
      preferredWidth: 360,
      minWidth: 160,
      columns: [
        { kind: 'text', width: 226, minWidth: 96 },
        { kind: 'number', width: 134, minWidth: 64 },
      ],
    };
    expect(tableLayoutAttributes({ columnNames: names, cellsByColumn })).toMatchObject(layout);
    expect(tableLayoutAttributes({ columns: names, cellsByColumn })).toMatchObject(layout);
  });

  test.each([
    ['a word whole beside long texts', ['Overloadable?', LONG_TEXT, LONG_TEXT, 'plus'], 104],
    ['a path whole beside long texts', ['src/content/file', LONG_TEXT, LONG_TEXT, 'plus'], 130],
    ['a date whole beside long texts', ['on 2026-01-02', LONG_TEXT, LONG_TEXT, 'plus'], 100],
    [
      'a text wide beside names',
      [LONG_TEXT, 'currentRepoDetached', 'initialWorktreeId', 'WorktreeInfo'],
      150,
    ],
    ['a word whole beside a name', ['boolean', 'x'.repeat(32), LONG_TEXT, LONG_TEXT], 80],
    ['a text in sight beside long words', ['和'.repeat(30), ...LONG_WORDS], 60],
  ])('keeps %s in a narrow pane', (_case, texts, width) => {
    const layout = tableLayoutAttributes({ cellsByColumn: texts.map((text) => [text]) });
    expect((600 * (layout.columns[0]?.width ?? 0)) / layout.preferredWidth).toBeGreaterThan(width);
  });

  test.each([
    ['no columns', [], 'fit', 224, 0],
    ['four short texts', columnsOf(4, 'ab', 'cd'), 'wrap', 560, 384],
    ['eight numbers', columnsOf(8, '1'), 'scroll', 864, 512],
    ['a long address beside numbers', [['x'.repeat(80)], ...columnsOf(4, '1')], 'scroll', 793, 436],
  ])('of %s', (_name, cellsByColumn: string[][], mode, preferredWidth, minWidth) => {
    const layout = tableLayoutAttributes({ cellsByColumn });
    expect(layout).toMatchObject({ mode, preferredWidth, minWidth });
    const widths = layout.columns.reduce((sum, column) => sum + column.width, 0);
    expect(widths).toBe(cellsByColumn.length === 0 ? 0 : preferredWidth);
  });
});
