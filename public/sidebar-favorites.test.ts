import { expect, test } from 'vitest';
import type { FavoriteChange, FavoriteOperation, SidebarFavorite } from '../src/types/favorites.js';
import type { FileTreeNode } from '../src/types/file-tree.js';
import {
  applySidebarFavoriteOperation,
  createSidebarFavoriteToggleQueue,
  favoriteNodesFromTree,
  isSidebarFavoriteEntry,
  isToggleFavoriteShortcut,
  missingSidebarFavoritesFromTree,
  normalizeSidebarFavorites,
  normalizeSidebarFavoriteScopes,
  sidebarFavoritesForScope,
} from './sidebar-favorites.js';

const documents = (...paths: string[]) =>
  paths.map((path): SidebarFavorite => ({ type: 'document', path }));
const folders = (count: number) =>
  Array.from({ length: count }, (_, index): SidebarFavorite => ({
    type: 'directory',
    path: `folder-${index}`,
  }));

test.each([
  [' Archive/a.md', ' Archive/a.md'],
  [String.raw`docs\guide.md`, 'docs/guide.md'],
  ['./docs//guide.md', 'docs/guide.md'],
  ['docs/guide.md/', 'docs/guide.md'],
  ['docs/./guide.md', undefined],
  ['../x.md', undefined],
  ['/x.md', undefined],
  ['.//x.md', undefined],
  ['C:/x.md', undefined],
  ['C:x.md', undefined],
  ['Q: x.md', 'Q: x.md'],
  ['a\nb.md', undefined],
  ['notes.txt', undefined],
  [`${'x'.repeat(1022)}.md`, undefined],
])('the document %j is kept as %j', (path, expected) => {
  expect(normalizeSidebarFavorites([{ type: 'document', path }])[0]?.path).toBe(expected);
});

test('each favorite is kept once, up to two hundred', () => {
  const folder = { type: 'directory', path: 'notes.txt' };
  expect(normalizeSidebarFavorites([folder, { ...folder }, { path: 'a.md' }, 7])).toEqual([folder]);
  expect(normalizeSidebarFavorites(folders(250))).toEqual(folders(200));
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
  expect(missingSidebarFavoritesFromTree(tree, favorites)).toEqual(documents('docs/gone.md'));
});

test.each([' a.md', 'docs/ a.md'])('the favorite %j is found again', (path) => {
  const name = ' a.md';
  const file = { type: 'file', name, path, kind: 'markdown' } as const;
  expect(missingSidebarFavoritesFromTree([file], documents(path))).toEqual([]);
});

test('stored scopes are read back without what is damaged', () => {
  const stored: unknown = JSON.parse(
    '{"__proto__":[{"type":"document","path":"a.md"}]," ":[{"type":"document","path":"a.md"}],"b":[1]}',
  );
  const scopes = normalizeSidebarFavoriteScopes(stored);
  expect(Object.keys(scopes)).toEqual(['__proto__']);
  expect(sidebarFavoritesForScope(scopes, '__proto__')).toEqual(documents('a.md'));
  expect(sidebarFavoritesForScope(scopes, 'constructor')).toEqual([]);
  expect(normalizeSidebarFavoriteScopes([documents('a.md')])).toEqual({});
});

test.each<[FavoriteChange, readonly SidebarFavorite[] | 'unchanged']>([
  [{ action: 'add', type: 'document', path: './c.md' }, documents('a.md', 'b.md', 'c.md')],
  [{ action: 'add', type: 'document', path: 'a.md' }, 'unchanged'],
  [{ action: 'add', type: 'document', path: '../c.md' }, 'unchanged'],
  [{ action: 'remove', type: 'document', path: 'a.md' }, documents('b.md')],
  [{ action: 'remove', type: 'directory', path: 'a.md' }, 'unchanged'],
  [{ action: 'remove-many', entries: documents('a.md', 'b.md', 'c.md') }, []],
  [{ action: 'remove-many', entries: documents('c.md') }, 'unchanged'],
  [
    { action: 'replace', type: 'document', path: 'a.md', toPath: 'c.md' },
    documents('c.md', 'b.md'),
  ],
  [{ action: 'replace', type: 'document', path: 'b.md', toPath: 'a.md' }, documents('a.md')],
  [{ action: 'replace', type: 'document', path: 'a.md', toPath: 'a.txt' }, 'unchanged'],
  [{ action: 'replace', type: 'document', path: 'c.md', toPath: 'd.md' }, 'unchanged'],
])('%j on the documents a and b', (change, expected) => {
  const before = { repo: documents('a.md', 'b.md') };
  const { scopes, favorites, changed } = applySidebarFavoriteOperation(before, {
    scope: 'repo',
    ...change,
  });
  expect(changed).toBe(expected !== 'unchanged');
  expect(favorites).toEqual(changed ? expected : before.repo);
  expect(scopes).toEqual(favorites.length > 0 ? { repo: favorites } : {});
  expect(before.repo).toHaveLength(2);
});

test.each([
  '{"action":"add","type":"document","path":"b.md"}',
  '{"scope":"repo","action":"toggle","type":"document","path":"a.md"}',
])('the damaged operation %s changes nothing', (text) => {
  const scopes = { repo: documents('a.md') };
  const operation: FavoriteOperation = JSON.parse(text);
  expect(applySidebarFavoriteOperation(scopes, operation)).toMatchObject({
    scopes,
    changed: false,
  });
});

test('the 201st favorite of a scope and the 51st scope are refused', () => {
  const add = { action: 'add', type: 'document', path: 'new.md' } as const;
  const full = { repo: folders(200) };
  expect(applySidebarFavoriteOperation(full, { scope: 'repo', ...add }).changed).toBe(false);

  const scopes = Object.fromEntries(
    Array.from({ length: 50 }, (_, index) => [`repo-${index}`, documents('a.md')]),
  );
  expect(applySidebarFavoriteOperation(scopes, { scope: '1', ...add })).toEqual({
    scopes,
    favorites: [],
    changed: false,
  });
  expect(applySidebarFavoriteOperation(scopes, { scope: 'repo-49', ...add }).changed).toBe(true);
});

test('quick toggles follow each other, also after one that failed', async () => {
  let favorites: readonly SidebarFavorite[] = [];
  let failures = 1;
  const toggle = createSidebarFavoriteToggleQueue({
    isActive: (favorite) => isSidebarFavoriteEntry(favorites, favorite),
    setActive: async ({ active, type, path }) => {
      await Promise.resolve();
      if (failures-- > 0) throw new Error('offline');
      favorites = active ? [{ type, path }] : [];
      return active;
    },
  });
  const [favorite] = documents('a.md');
  if (!favorite) throw new Error('no favorite');
  const toggles = await Promise.allSettled([toggle(favorite), toggle(favorite), toggle(favorite)]);
  expect(
    toggles.map((result) => (result.status === 'fulfilled' ? result.value : 'failed')),
  ).toEqual(['failed', true, false]);
});

test.each([
  [{ metaKey: true, key: 'd' }, true],
  [{ ctrlKey: true, key: 'D' }, true],
  [{ ctrlKey: true, key: 'в', code: 'KeyD' }, true],
  [{ key: 'd' }, false],
  [{ metaKey: true, shiftKey: true, key: 'd' }, false],
  [{ ctrlKey: true, altKey: true, key: 'd' }, false],
  [{ metaKey: true, isComposing: true, key: 'd' }, false],
])('%j toggles a favorite: %s', (event, expected) => {
  expect(isToggleFavoriteShortcut(event)).toBe(expected);
});
