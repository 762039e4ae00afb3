import { describe, expect, test } from 'vitest';
import {
  alignMarkdownTableColumns,
  applyMarkdownTableHighlightColor,
  applyMarkdownTableTextColor,
  applyMarkdownTableTextStyle,
  clearMarkdownTableTextFormatting,
  markdownTableSelectionFormatState,
  reorderMarkdownTableColumn,
  replaceMarkdownTableCell,
  replaceMarkdownTableCells,
  separatorContentForAlignment,
} from './pipe-table-editing.js';

function table(...lines: string[]): string {
  return lines.join('\n');
}

function cells(anchorRow: number, anchorColumn: number, focusRow: number, focusColumn: number) {
  return { anchorRow, anchorColumn, focusRow, focusColumn };
}

const SOURCE = table('  | a  | b |', '  |:---:|---|', '  | 1  | 2 |  ', '  |  || ');

describe('replacing a cell', () => {
  test.each([
    [0, 0, 'Name', '  | Name  | b |'],
    [1, 1, 'x | y', '  | 1  | x | y |  '],
    [2, 0, 'x', '  | x || '],
    [2, 1, 'x', '  |  |x| '],
  ])('row %i, column %i keeps the rest of its line', (row, column, content, line) => {
    const lines = SOURCE.split('\n');
    lines[row === 0 ? 0 : row + 1] = line;
    expect(replaceMarkdownTableCell(SOURCE, row, column, content)).toEqual({
      source: lines.join('\n'),
      changed: true,
      row,
      column,
    });
  });

  test('with the text it has changes nothing', () => {
    expect(replaceMarkdownTableCell(SOURCE, 1, 0, '1')).toMatchObject({
      source: SOURCE,
      changed: false,
    });
  });

  test('keeps a backslash at its end away from the pipe', () => {
    const source = '|a|b|\n|---|---|';
    expect(replaceMarkdownTableCell(source, 0, 0, 'C:\\\\')?.source).toBe('|C:\\\\ |b|\n|---|---|');
  });

  test.each([
    ['a row below the table', 3, 0, 'x'],
    ['a column beside it', 0, 2, 'x'],
    ['half a row', 0.5, 0, 'x'],
    ['a line break', 0, 0, 'x\ny'],
  ])('is refused for %s', (_reason, row, column, content) => {
    expect(replaceMarkdownTableCell(SOURCE, row, column, content)).toBeNull();
  });
});

test.each([
  ['from a cell on', 1, 0, [['x', 'y'], ['z']], '  | x  | y |  \n  | z || '],
  ['with nothing', 1, 1, [[''], ['']], '  | 1  |  |  \n  |  || '],
  ['past the last row', 2, 0, [['x'], ['y']], null],
  ['past the last column', 1, 1, [['x', 'y']], null],
])('fills cells %s', (_place, row, column, contents, lines) => {
  const source = lines && [...SOURCE.split('\n').slice(0, 2), lines].join('\n');
  expect(replaceMarkdownTableCells(SOURCE, row, column, contents)?.source ?? null).toBe(source);
});

describe('a table without outer pipes', () => {
  const source = table('a | b', '--- | ---', '1 |     2');

  test.each([
    [0, '| | b'],
    [1, 'a | |'],
  ])('keeps its columns when cell %i becomes blank', (column, header) => {
    const edit = replaceMarkdownTableCell(source, 0, column, '');
    expect(edit?.source.split('\n')[0]).toBe(header);
    expect(replaceMarkdownTableCell(edit?.source ?? '', 0, column, 'x')).not.toBeNull();
  });

  test.each(['- x', '2. x', '> x', '# x', '```'])('stays a table with "%s" in front', (content) => {
    expect(replaceMarkdownTableCell(source, 1, 0, content)?.source.split('\n')[2]).toBe(
      `|${content} |     2`,
    );
  });

  test('does not turn a row into code when a padded column moves to the front', () => {
    expect(reorderMarkdownTableColumn(source, 1, 0)?.source).toBe(
      table(' b|a ', ' ---|--- ', '|     2|1 '),
    );
    expect(reorderMarkdownTableColumn(table('a | b', '--- | ---', '1 | - 2'), 1, 0)?.source).toBe(
      table(' b|a ', ' ---|--- ', '| - 2|1 '),
    );
  });
});

describe('formatting a selection', () => {
  test('changes the selected cells, the header included', () => {
    const bold = applyMarkdownTableTextStyle(SOURCE, cells(2, 0, 0, 0), 'bold', true);
    expect(bold).toMatchObject({ changed: true, selection: { minRow: 0, maxRow: 2 } });
    expect(bold?.source).toBe(
      table('  | **a**  | b |', '  |:---:|---|', '  | **1**  | 2 |  ', '  |  || '),
    );
    expect(clearMarkdownTableTextFormatting(bold?.source ?? '', cells(0, 0, 2, 1))?.source).toBe(
      SOURCE,
    );
  });

  test('leaves a blank cell two blanks, and no marks', () => {
    const source = table('| a |   ||', '|---|---|---|');
    expect(applyMarkdownTableTextStyle(source, cells(0, 0, 0, 2), 'bold', true)?.source).toBe(
      table('| **a** |  ||', '|---|---|---|'),
    );
  });

  test('sets and clears colours', () => {
    const cell = cells(1, 1, 1, 1);
    const red = applyMarkdownTableTextColor(SOURCE, cell, '#dc2626')?.source ?? '';
    const both = applyMarkdownTableHighlightColor(red, cell, '#16a34a33')?.source ?? '';
    expect(both).toContain(
      '| <span style="color: #dc2626; background-color: #16a34a33;">2</span> |',
    );
    expect(applyMarkdownTableHighlightColor(both, cell)?.source).toBe(red);
    expect(applyMarkdownTableTextColor(red, cell, null)?.source).toBe(SOURCE);
  });

  test('is refused as a whole', () => {
    expect(applyMarkdownTableTextColor(SOURCE, cells(0, 0, 1, 1), '#123456')).toBeNull();
    expect(applyMarkdownTableTextStyle(SOURCE, cells(0, 0, 1, 1), 'underline', true)).toBeNull();
    expect(applyMarkdownTableTextStyle(SOURCE, cells(0, 0, 3, 0), 'bold', true)).toBeNull();
    expect(applyMarkdownTableTextStyle('no table', cells(0, 0, 0, 0), 'bold', true)).toBeNull();
  });

  test('tells what the selected cells have in common', () => {
    const source = table('| **a** | _**b**_ |', '|:---:|---|', '| **1** | 2 |', '|  | |');
    expect(markdownTableSelectionFormatState(source, cells(0, 0, 2, 0))).toMatchObject({
      bold: true,
      italic: false,
      color: null,
      alignment: 'center',
      alignments: ['center'],
    });
    expect(markdownTableSelectionFormatState(source, cells(0, 0, 1, 1))).toMatchObject({
      bold: 'mixed',
      italic: 'mixed',
      strikethrough: false,
      alignment: 'mixed',
      alignments: ['center', 'left'],
    });
  });
});

describe('aligning columns', () => {
  test.each([
    [':---:', 'right', '---:'],
    ['----', 'center', ':----:'],
    ['---:', 'left', ':---'],
    ['---', 'left', '---'],
    ['--', 'left', null],
    ['---', 'justify', null],
  ])('%j aligned %s is %j', (content, alignment, expected) => {
    expect(separatorContentForAlignment(content, alignment)).toBe(expected);
  });

  test('changes the separator of the selected columns only', () => {
    expect(alignMarkdownTableColumns(SOURCE, cells(2, 1, 0, 1), 'right')).toMatchObject({
      source: SOURCE.replace('|---|', '|---:|'),
      changed: true,
      alignment: 'right',
    });
    expect(alignMarkdownTableColumns(SOURCE, cells(0, 0, 0, 0), 'justify')).toBeNull();
  });
});

describe('moving a column', () => {
  const source = table('| A | B | C |', '|:---|---|---:|', '|1|2|3|');

  test.each([
    [0, 2, table('| B | C | A |', '|---|---:|:---|', '|2|3|1|')],
    [2, 0, table('| C | A | B |', '|---:|:---|---|', '|3|1|2|')],
  ])('from %i to %i takes its cell in every line', (from, to, expected) => {
    expect(reorderMarkdownTableColumn(source, from, to)).toMatchObject({
      source: expected,
      changed: true,
    });
  });

  test('needs two columns of the table', () => {
    expect(reorderMarkdownTableColumn(source, 0, 3)).toBeNull();
    expect(reorderMarkdownTableColumn(source, 0.5, 1)).toBeNull();
  });
});

test('every rewrite settles on one kind of line break', () => {
  const mixed = '| a |\r\n|---|\n| 1 |';
  expect(replaceMarkdownTableCell(mixed, 0, 0, 'a')).toMatchObject({
    source: '| a |\r\n|---|\r\n| 1 |',
    changed: true,
  });
  expect(reorderMarkdownTableColumn(mixed, 0, 0)).toMatchObject({ source: mixed, changed: false });
});
