import { expect, test } from 'vitest';
import type { FileTreeNode, TreeFile, TreeFileKind } from '../src/types/file-tree.js';
import { filterFileTreeByVisibility, filterWorkbenchFileTree } from './file-tree-visibility.js';

function file(path: string, kind: TreeFileKind = 'markdown'): TreeFile {
  return { type: 'file', name: path.split('/').at(-1) ?? '', path, kind };
}

const emptyFolder = (path: string): FileTreeNode => ({
  type: 'directory',
  name: path.split('/').at(-1) ?? '',
  children: [{ ...file(`${path}/.gitkeep`, 'placeholder'), placeholder: true }],
  placeholderOnly: true,
});

const tree: readonly FileTreeNode[] = [
  file('a.md'),
  file('b.csv', 'csv'),
  emptyFolder('a'),
  {
    type: 'directory',
    name: 'Vendor',
    children: [
      { type: 'directory', name: 'c', children: [file('Vendor/c/d.md')] },
      emptyFolder('Vendor/e'),
    ],
  },
];

function names(nodes: readonly FileTreeNode[]): string {
  return nodes
    .map((node) => (node.type === 'file' ? node.name : `${node.name}(${names(node.children)})`))
    .join(' ');
}

test.each([
  [{}, 'a.md a()'],
  [{ mode: 'all' }, 'a.md b.csv a() Vendor(c(d.md) e())'],
  [{ includePlaceholders: true, gitChangedPaths: 'a/.gitkeep' }, 'a.md a(.gitkeep)'],
  [{ currentFile: 'Vendor/c/d.md' }, 'a.md a() Vendor(c(d.md))'],
  [{ currentFile: 'Vendor/c/d.md', currentDocument: { path: 'b.csv' } }, 'a.md b.csv a()'],
  [
    { gitChangedPaths: [{ path: './b.csv' }, String.raw`Vendor\c\d.md`] },
    'a.md b.csv a() Vendor(c(d.md))',
  ],
  [{ searchMatchedPaths: new Set(['Vendor']) }, 'a.md a() Vendor(c(d.md) e())'],
  [{ searchMatchedPaths: 'Vend' }, 'a.md a()'],
])('with %j the tree is %s', (options, expected) => {
  expect(names(filterWorkbenchFileTree(tree, options))).toBe(expected);
});

test('a favorite folder is revealed by a match above it', () => {
  const children = [file('docs/in/a.csv', 'csv')];
  const copy = { type: 'directory', name: 'in', path: 'docs/in', children } as const;
  expect(filterFileTreeByVisibility([copy], { searchMatchedPaths: ['docs/'] })).toEqual([copy]);
});

test.each([
  ['README.md', true],
  ['.environment.md', true],
  ['.env.local', false],
  ['Dockerfile', false],
  ['vite.config.md', false],
  ['docker-compose.override.yml', false],
  ['App.entitlements.plist', false],
  ['Info.plist', false],
  ['tsconfig.build.json', false],
])('%s is content for readers: %s', (name, isShown) => {
  expect(filterFileTreeByVisibility([file(name)])).toHaveLength(isShown ? 1 : 0);
});
