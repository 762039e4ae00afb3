import { expect, test } from 'vitest';
import type { FileTreeNode } from '../src/types/file-tree.js';
import { favoriteNodesFromTree, normalizeSidebarFavorites } from './sidebar-favorites.js';

test.each([
  [String.raw`docs\guide.md`, 'docs/guide.md'],
  ['./docs//guide.md', 'docs/guide.md'],
  ['docs/guide.md/', 'docs/guide.md'],
  ['docs/./guide.md', undefined],
  ['../x.md', undefined],
  ['/x.md', undefined],
  ['.//x.md', undefined],
  ['C:x.md', undefined],
  ['a\nb.md', undefined],
  ['notes.txt', undefined],
  [`${'x'.repeat(1022)}.md`, undefined],
])('the document %j is kept as %j', (path, expected) => {
  expect(normalizeSidebarFavorites([{ type: 'document', path }])[0]?.path).toBe(expected);
});

test('each favorite is kept once, up to two hundred', () => {
  const folder = { type: 'directory', path: 'notes.txt' };
  const many = Array.from({ length: 250 }, (_, index) => ({ type: 'directory', path: `${index}` }));
  expect(normalizeSidebarFavorites([folder, { ...folder }, { path: 'a.md' }, 7])).toEqual([folder]);
  expect(normalizeSidebarFavorites(many)).toEqual(many.slice(0, 200));
});

test('favorites come from the tree in the order they were added', () => {
  const guide = { type: 'file', name: 'b.md', path: 'docs/in/b.md', kind: 'markdown' } as const;
  const inner = { type: 'directory', name: 'in', children: [guide] } as const;
  const tree: readonly FileTreeNode[] = [{ type: 'directory', name: 'docs', children: [inner] }];
  const favorites = [
    { type: 'document', path: 'docs/in/b.md' },
    { type: 'document', path: 'docs/gone.md' },
    { type: 'directory', path: 'docs/in' },
  ];
  expect(favoriteNodesFromTree(tree, favorites)).toEqual([guide, { ...inner, path: 'docs/in' }]);
});
