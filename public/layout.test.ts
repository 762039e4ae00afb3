import { expect, test } from 'vitest';
import {
  clampDocumentOutlineWidth,
  clampSidebarWidth,
  sidebarCollapsedFromStorageValue,
  sidebarWidthFromStorageValue,
} from './layout.js';

test('panes keep a width that leaves room for both sides', () => {
  expect([10, 300.4, 900].map((width) => clampSidebarWidth(width, 1000))).toEqual([220, 300, 500]);
  expect(clampSidebarWidth(300, 100)).toBe(220);
  expect(clampSidebarWidth(400, 800)).toBe(360);
  expect([10, 900].map((width) => clampDocumentOutlineWidth(width, 2000))).toEqual([140, 360]);
});

test.each([
  [null, 320],
  ['wide', 320],
  ['280', 280],
  [300, 300],
  [-5, 320],
])('the stored width %j is read as %s', (value, width) => {
  expect(sidebarWidthFromStorageValue(value)).toBe(width);
});

test('a pane is collapsed only when that was stored', () => {
  expect([true, 'true', 'false', null, 1].map(sidebarCollapsedFromStorageValue)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ]);
});
