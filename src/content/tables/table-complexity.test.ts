import { describe, expect, test } from 'vitest';
import { tableComplexityAttributes } from './table-complexity.js';

const NO_AIDS = { search: false, freezeFirstColumn: false, copyCsv: false, stickyHeader: false };

describe('a table without settings', () => {
  test.each([
    [14, 7, 'simple'],
    [15, 7, 'complex'],
    [1, 8, 'complex'],
    [20, 2, 'simple'],
    [21, 2, 'complex'],
  ])('of %i rows and %i columns is %s', (rows, columns, complexity) => {
    expect(tableComplexityAttributes({ rows, columns }).complexity).toBe(complexity);
  });

  test('is complex with one long cell', () => {
    const complexityWith = (length: number) =>
      tableComplexityAttributes({ rows: 1, columns: 1, cells: [` ${'x'.repeat(length)} `] })
        .complexity;
    expect(complexityWith(119)).toBe('simple');
    expect(complexityWith(120)).toBe('complex');
  });

  test.each([
    [2, 2, NO_AIDS],
    [1, 8, { ...NO_AIDS, copyCsv: true }],
    [21, 2, { ...NO_AIDS, copyCsv: true, stickyHeader: true }],
    [101, 6, { search: true, freezeFirstColumn: true, copyCsv: true, stickyHeader: true }],
  ])('of %i rows and %i columns gets the aids that its size calls for', (rows, columns, aids) => {
    expect(tableComplexityAttributes({ rows, columns })).toMatchObject({
      ...aids,
      toolbar: aids.copyCsv,
    });
  });
});

describe('the settings of an author', () => {
  test.each([
    [{ complexity: 'simple' }, { complexity: 'simple', toolbar: false, ...NO_AIDS }],
    [{ complexity: 'huge' }, { complexity: 'complex' }],
    [
      { search: 'no', freeze: 'on' },
      { search: false, freezeFirstColumn: true },
    ],
    [{ freezeFirstColumn: 'off', freeze: 'on' }, { freezeFirstColumn: false }],
    [
      { copy: false, sticky: ' NO ' },
      { copyCsv: false, stickyHeader: false },
    ],
    [{ search: 'maybe' }, { search: true }],
  ])('%j count over the size of the table', (overrides, expected) => {
    const input = { rows: Array.from({ length: 101 }), columns: ['a', 'b'], overrides };
    expect(tableComplexityAttributes(input)).toMatchObject({
      rowCount: 101,
      columnCount: 2,
      ...expected,
    });
  });

  test('give a simple table a toolbar', () => {
    expect(
      tableComplexityAttributes({ rows: 1, columns: 1, overrides: { search: 'yes' } }),
    ).toMatchObject({ complexity: 'simple', search: true, toolbar: true });
  });
});
