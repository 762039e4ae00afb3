import { expect, test } from 'vitest';
import { findTextMatches, nextSearchIndex } from './document-search.js';

test.each([
  ['a.b aXb A.B', 'a.b', [0, 8]],
  ['aaaa', 'aa', [0, 2]],
  ['(x) [x]\\', '[x]\\', [4]],
  ['Größe GRÖSSE', 'GRÖ', [0, 6]],
  ['a a b', 'a b', [2]],
  ['text', '', []],
])('in %j the query %j is found at %j', (text, query, starts) => {
  const matches = findTextMatches(text, query);
  expect(matches).toEqual(starts.map((from) => ({ from, to: from + query.length })));
});

test.each([
  ['A brown\nfox', true],
  ['> brown  \n> fox', true],
  ['- brown\n  fox', true],
  ['brown\n\nfox', false],
  ['- brown\n- fox', false],
  ['brownfox', false],
])('a phrase in %j is found: %s', (text, isFound) => {
  expect(findTextMatches(text, 'brown fox')).toHaveLength(isFound ? 1 : 0);
});

test('a phrase may have thousands of words, and break off after them', () => {
  const words = Array.from({ length: 5000 }, (_, index) => `word${index}`);
  const text = words.join('\n');
  expect(findTextMatches(text, words.join(' '))).toEqual([{ from: 0, to: text.length }]);
  expect(findTextMatches(text, `${words.join(' ')} end`)).toEqual([]);
});

test('a search ends after 5,000 matches', () => {
  const text = 'a'.repeat(6000);
  expect(findTextMatches(text, 'a').at(-1)).toEqual({ from: 4999, to: 5000 });
  expect(findTextMatches(text, 'a', { limit: 0 })).toEqual([]);
});

test.each([
  [0, 3, 1, 1],
  [2, 3, 1, 0],
  [0, 3, -1, 2],
  [-1, 3, 1, 0],
  [7, 3, -1, 2],
  [0, 0, 1, -1],
])('from match %i of %i a step of %i leads to %i', (index, count, direction, next) => {
  expect(nextSearchIndex(index, count, direction)).toBe(next);
});
