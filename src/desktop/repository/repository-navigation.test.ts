import { expect, test } from 'vitest';
import {
  adjacentRepository,
  repositoryAfterClose,
  repositoryAtIndex,
} from './repository-navigation.js';

const roots = ['/a', '/b', '/c'];

test.each([
  [0, '/a'],
  [-1, ''],
  [3, ''],
  [0.5, ''],
])('the repository at %d is %j', (index, root) => {
  expect(repositoryAtIndex(roots, index)).toBe(root);
  expect(repositoryAtIndex(null, index)).toBe('');
});

test.each([
  ['/a', -1, '/c'],
  ['/c', 1, '/a'],
  ['/gone', 1, '/a'],
  ['/gone', -1, '/c'],
])('from %s the commands lead by %d to %s', (active, direction, next) => {
  expect(adjacentRepository(roots, active, direction)).toBe(next);
  expect(adjacentRepository([], active, direction)).toBe('');
});

test.each([
  ['/b', '/c'],
  ['/c', '/b'],
  ['/gone', ''],
])('after %s is closed, %j is shown', (closing, next) => {
  expect(repositoryAfterClose(roots, closing)).toBe(next);
  expect(repositoryAfterClose([closing], closing)).toBe('');
});
