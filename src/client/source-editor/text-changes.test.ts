import { expect, test } from 'vitest';
import { minimalDocumentChange } from './text-changes.js';

test.each([
  ['ab', 'axb', { from: 1, to: 1, insert: 'x' }],
  ['aaa', 'aa', { from: 2, to: 3, insert: '' }],
  ['aa', 'aaa', { from: 2, to: 2, insert: 'a' }],
  ['one two', 'one 2', { from: 4, to: 7, insert: '2' }],
  ['same', 'same', { from: 4, to: 4, insert: '' }],
])('the difference between %j and %j', (current, next, change) => {
  expect(minimalDocumentChange(current, next)).toEqual(change);
});
