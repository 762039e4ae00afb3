import { expect, test } from 'vitest';
import { clampSourcePreviewRatio, sourcePreviewRatioFromStorageValue } from './source-split.js';

test('preview and editor both keep a quarter of the height', () => {
  expect([-20, 40.5, 99].map(clampSourcePreviewRatio)).toEqual([25, 40.5, 75]);
});

test.each([
  ['62.5', 62.5],
  [30, 30],
  [90, 75],
  ['high', 45],
  [null, 45],
])('the stored share %j is read as %s', (value, ratio) => {
  expect(sourcePreviewRatioFromStorageValue(value)).toBe(ratio);
});
