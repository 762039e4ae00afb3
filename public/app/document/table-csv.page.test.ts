import { expect, test } from 'vitest';
import { tableToCsv } from './table-csv.js';

test('a table is copied with every cell in quotes, and its lines apart', () => {
  const table = document.createElement('table');
  table.innerHTML =
    '<tr><th>a</th><th>b</th></tr><tr><td>1.5<br>2.5</td><td> "<b>x</b>" </td></tr>';
  expect(tableToCsv(table)).toBe('"a","b"\n"1.5\n2.5","""x"""');
});
