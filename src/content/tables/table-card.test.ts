import { describe, expect, test } from 'vitest';
import {
  renderTableColgroup,
  renderTableToolbar,
  tableCardAttributeString,
  tableScrollAttributeString,
} from './table-card.js';
import { tableComplexityAttributes } from './table-complexity.js';
import { tableLayoutAttributes } from './table-layout.js';

const simple = tableComplexityAttributes({ rows: 2, columns: 2 });
const complex = tableComplexityAttributes({ rows: 101, columns: 6 });
const layout = tableLayoutAttributes({
  columnNames: ['Name', 'Score'],
  cellsByColumn: [
    ['Name', 'alpha', 'beta'],
    ['Score', '12', '7'],
  ],
});

test('the card and the scroll element carry the layout', () => {
  const attributes =
    'data-table-layout="fit" style="--table-preferred-width: 360px; --table-min-width: 160px;"';
  expect(tableCardAttributeString(simple, layout)).toBe(
    `class="table-card is-simple-table" data-table-complexity="simple" ${attributes}`,
  );
  expect(tableScrollAttributeString(layout)).toBe(`class="table-scroll" ${attributes}`);
  expect(tableCardAttributeString(complex)).toBe(
    'class="table-card is-complex-table is-sticky-header" data-enhanced-table data-table-complexity="complex"',
  );
});

test('the toolbar holds the controls that the table has', () => {
  expect(renderTableToolbar(simple)).toBe('');
  expect(renderTableToolbar(complex)).toBe(
    '<div class="table-toolbar">' +
      '<label class="table-search"><input type="search" data-table-search aria-label="Filter current table" placeholder="Filter current table"></label>' +
      '<label class="table-toggle"><input type="checkbox" data-table-freeze> Freeze first column</label>' +
      '<button type="button" data-table-copy>Copy CSV</button></div>',
  );
  const copyOnly = tableComplexityAttributes({ rows: 21, columns: 2 });
  expect(renderTableToolbar(copyOnly, { locale: 'zh-CN' })).toBe(
    '<div class="table-toolbar"><button type="button" data-table-copy>复制 CSV</button></div>',
  );
});

describe('the column group', () => {
  test('gives shares of the width, or pixels where the table scrolls', () => {
    expect(renderTableColgroup(layout)).toBe(
      '<colgroup><col style="width: 62.7778%"><col style="width: 37.2222%"></colgroup>',
    );
    const numbers = tableLayoutAttributes({
      cellsByColumn: Array.from({ length: 8 }, () => ['1']),
    });
    expect(renderTableColgroup(numbers)).toContain('<col style="width: 108px">');
  });

  test('is left out without columns', () => {
    expect(renderTableColgroup(tableLayoutAttributes({}))).toBe('');
  });
});
