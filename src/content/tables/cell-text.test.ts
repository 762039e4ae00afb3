import { expect, test } from 'vitest';
import { cellSourceFromText } from './cell-text.js';
import { replaceMarkdownTableCell } from './pipe-table-editing.js';
import { parseMarkdownTableRow } from './pipe-table.js';

test.each([
  ['yes | no', 'yes \\| no'],
  ['a\\\\|b', 'a\\\\\\|b'],
  ['`a|b` and `c`', '`a\\|b` and `c`'],
  ['5` long', '5\\` long'],
  ['``a` b', '\\`\\`a\\` b'],
  ['`a` ``b', '`a` \\`\\`b'],
  ['``a`b``', '``a`b``'],
  ['C:\\', 'C:\\\\'],
  ['  **bold**  ', '**bold**'],
  ['two \r\n\nlines\n', 'two lines'],
])('what is typed keeps the columns: %s', (typed, source) => {
  expect(cellSourceFromText(typed)).toBe(source);
  expect(cellSourceFromText(source)).toBe(source);
  for (const table of [
    '| a | b |\n|---|---|\n| c | d |',
    'a|b\n---|---\nc|d',
    '|a|b|\n|---|---|\n|c||',
  ]) {
    const edited = replaceMarkdownTableCell(table, 1, 0, source);
    const row = parseMarkdownTableRow(edited?.source.split('\n')[2]);
    expect(row?.cells.map((cell) => cell.content)).toEqual([
      source,
      table.endsWith('||') ? '' : 'd',
    ]);
  }
});
