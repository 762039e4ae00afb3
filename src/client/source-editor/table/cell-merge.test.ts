import { expect, test } from 'vitest';
import { mergedCellText } from './cell-merge.js';

test.each([
  ['Read it', 'Read', 'Read it'],
  ['Read it', 'Read it', 'Read it'],
  ['Read now', 'Read it', 'Read it now'],
  ['Read now', '**Read**', '**Read** now'],
  ['Write', 'Cook', 'Cook Write'],
  ['', 'Read it', ' it'],
])('typed "%s" and "%s" from others become "%s"', (typed, present, merged) => {
  expect(mergedCellText('Read', typed, present)).toBe(merged);
});
