import { describe, expect, test } from 'vitest';
import type { FileTreeNode, TreeDirectory, TreeFile } from '../src/types/file-tree.js';
import {
  shouldShowSparseFavoritesGuidance,
  sidebarControlsForView,
  sidebarEmptyStateKind,
  sidebarTabFromKey,
  sidebarTabFromShortcut,
  sidebarTreeForView,
} from './sidebar-navigation.js';

test.each([
  ['sync', 'ArrowRight', 'all'],
  ['all', 'ArrowLeft', 'sync'],
  ['gone', 'ArrowRight', 'favorites'],
  ['favorites', 'Home', 'all'],
  ['all', 'End', 'sync'],
  ['all', 'Enter', ''],
])('on the tab %s the key %s selects %j', (tab, key, next) => {
  expect(sidebarTabFromKey(tab, key)).toBe(next);
});

test.each([
  [{ key: '™', code: 'Digit2' }, 'favorites'],
  [{ key: 'End', code: 'Numpad1' }, 'all'],
  [{ key: '3' }, 'sync'],
  [{ key: '4', code: 'Digit4' }, ''],
  [{ key: '2', code: 'Digit2', shiftKey: true }, ''],
  [{ key: '2', code: 'Digit2', metaKey: true }, ''],
  // French keyboards have "&" and quotation marks on these.
  [{ key: '&', code: 'Digit1' }, 'all'],
  [{ key: '"', code: 'Digit3' }, 'sync'],
])('Option with %j selects %j', (event, tab) => {
  expect(sidebarTabFromShortcut({ ...event, altKey: true })).toBe(tab);
  expect(sidebarTabFromShortcut(event)).toBe('');
});

test('each view has its controls and its empty state', () => {
  expect(['all', 'favorites', 'sync', 'gone'].map(sidebarControlsForView)).toEqual([
    'search-and-filter',
    'none',
    'sync',
    'search-and-filter',
  ]);
  expect(sidebarEmptyStateKind({ search: '  ' })).toBe('all');
  expect(sidebarEmptyStateKind({ search: 'a' })).toBe('filtered');
  expect(sidebarEmptyStateKind({ frontmatterFilterCount: 1 })).toBe('filtered');
  expect(sidebarEmptyStateKind({ view: 'favorites', search: 'a' })).toBe('favorites');
});

test('a short list of favorites comes with guidance', () => {
  const shown = [0, 1, 1.5, 2, 3].filter((favoriteCount) =>
    shouldShowSparseFavoritesGuidance({ view: 'favorites', favoriteCount }),
  );
  expect(shown).toEqual([1, 2]);
  expect(shouldShowSparseFavoritesGuidance({ favoriteCount: 1 })).toBe(false);
});

function file(path: string): TreeFile {
  return { type: 'file', name: path.split('/').at(-1) ?? '', path, kind: 'markdown' };
}

function folder(name: string, ...children: readonly FileTreeNode[]): TreeDirectory {
  return { type: 'directory', name, children };
}

function missing(path: string): TreeFile {
  return { ...file(path), kind: 'readonly', missing: true };
}

describe('the tree of changed files', () => {
  const docs = { ...folder('docs', file('docs/a.md'), file('docs/c.md')), path: 'docs' };
  const tree = [file('readme.md'), docs, folder('notes', file('notes/n.md'))];
  const changed = (...changedPaths: readonly (string | { path: string; status?: string })[]) =>
    sidebarTreeForView(tree, { view: 'sync', changedPaths });

  test('holds what changed, with its folders', () => {
    expect(changed(String.raw`.\docs\\c.md`, 'readme.md')).toEqual([
      file('readme.md'),
      { ...docs, children: [file('docs/c.md')] },
    ]);
    expect(tree[1]).toBe(docs);
  });

  test('shows deleted files where they were', () => {
    expect(changed({ path: 'docs/b.md', status: 'deleted' }, 'docs/c.md')).toEqual([
      { ...docs, children: [missing('docs/b.md'), file('docs/c.md')] },
    ]);
    expect(changed('docs/gone.md')).toEqual([{ ...docs, children: [missing('docs/gone.md')] }]);
  });

  test('makes the folders that are gone', () => {
    expect(changed('docs/z/b.md', '_assets/i.md', 'docs/z/a.md', 'notes/n.md', 'z.md')).toEqual([
      missing('z.md'),
      { ...docs, children: [folder('z', missing('docs/z/a.md'), missing('docs/z/b.md'))] },
      folder('notes', file('notes/n.md')),
      folder('_assets', missing('_assets/i.md')),
    ]);
  });

  test('believes the last word on a path', () => {
    const gitChanges = [{ path: 'new.md', status: 'modified', rawStatus: ' M' }] as const;
    const sources = { view: 'sync', changedPaths: new Set(['new.md']) };
    expect(sidebarTreeForView(tree, sources)).toEqual([missing('new.md')]);
    expect(sidebarTreeForView(tree, { ...sources, gitChanges })).toEqual([]);
  });

  test.each(['', '/a.md', 'C:/a.md', '../a.md', 'a/./b.md', 'a.md/'])('ignores %j', (path) => {
    expect(changed(path)).toEqual([]);
  });
});

test('the favorites view shows the favorites alone', () => {
  const tree = [file('a.md'), folder('docs', file('docs/b.md'))];
  const favorites = [{ type: 'document', path: 'docs/b.md' }] as const;
  expect(sidebarTreeForView(tree, { view: 'favorites', favorites })).toEqual([file('docs/b.md')]);
  expect(sidebarTreeForView(tree)).toBe(tree);
});
