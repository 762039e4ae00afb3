import { expect, test } from 'vitest';
import { hasTreeChanged } from './tree-refresh.js';

test('a tree has changed when any part of it has, or its order', () => {
  const file = { type: 'file', name: 'a.md', path: 'docs/a.md' };
  const tree = (...children: readonly object[]) => [{ type: 'directory', name: 'docs', children }];
  const other = { ...file, title: 'A' };
  expect(hasTreeChanged(tree(file, other), tree({ ...file }, { ...other }))).toBe(false);
  expect(hasTreeChanged(tree(file, other), tree(other, file))).toBe(true);
  expect(hasTreeChanged(tree(file), tree(other))).toBe(true);
  expect(hasTreeChanged(tree(other), tree(file))).toBe(true);
  expect(hasTreeChanged(tree(file), tree())).toBe(true);
  expect(hasTreeChanged(null, tree(file))).toBe(true);
});
