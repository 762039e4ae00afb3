import { describe, expect, test } from 'vitest';
import {
  defaultRepositoryPanelSelection,
  moveRepositoryPanelSelection,
  normalizeRepositoryPanelItems,
  reorderRepositoryPanelItems,
  repositoryHeaderUsesWorktreeSelector,
  repositoryPanelActionUrl,
  repositoryPanelItemForShortcut,
  repositoryPanelReorderUrl,
  visibleRepositoryPanelItems,
} from './repository-panel.js';

function item(name: string, { context = '', current = false } = {}) {
  return { id: name, name, context, current };
}

const repositories = [item('app', { current: true }), item('docs'), item('site')];

test('items need an id of their own and a name', () => {
  const sent = [
    { id: ' a ', name: ' docs ', current: 'true' },
    { id: 'a', name: 'again' },
    { id: 'b', name: ' ' },
    { name: 'docs' },
    null,
  ];
  expect(normalizeRepositoryPanelItems(sent)).toEqual([
    { id: 'a', name: 'docs', context: '', current: false },
  ]);
  expect(normalizeRepositoryPanelItems({})).toEqual([]);
});

describe('the visible items', () => {
  test('that can be switched to are numbered up to nine', () => {
    const others = Array.from({ length: 10 }, (_, index) => item(`other-${index}`));
    const visible = visibleRepositoryPanelItems([...repositories.slice(0, 1), ...others]);
    expect(visible.map(({ shortcut }) => shortcut)).toEqual([
      null,
      1,
      2,
      3,
      4,
      5,
      6,
      7,
      8,
      9,
      null,
    ]);
    expect(repositoryPanelItemForShortcut(visible, 9)?.id).toBe('other-8');
    expect([0, 10, 2.5].map((n) => repositoryPanelItemForShortcut(visible, n))).toEqual([
      null,
      null,
      null,
    ]);
  });

  test.each(['  DOCS   Team ', 'team docs'])('for %j hold every word', (query) => {
    const items = [item('docs'), item('handbook-docs', { context: 'Team' })];
    expect(visibleRepositoryPanelItems(items, query)).toEqual([{ ...items[1], shortcut: 1 }]);
  });
});

test('the selection starts at a repository to switch to', () => {
  expect(defaultRepositoryPanelSelection(repositories)).toBe('docs');
  expect(defaultRepositoryPanelSelection(repositories.slice(0, 1))).toBe('app');
  expect(defaultRepositoryPanelSelection([])).toBe('');
});

test.each([
  ['docs', 1, 'site'],
  ['site', 1, 'app'],
  ['docs', -1, 'app'],
  ['app', -1, 'site'],
  ['gone', 1, 'app'],
  ['gone', -1, 'site'],
])('from %s the selection moves by %i to %s', (selected, direction, next) => {
  expect(moveRepositoryPanelSelection(repositories, selected, direction)).toBe(next);
  expect(moveRepositoryPanelSelection([], selected, direction)).toBe('');
});

test('an item is dropped beside another', () => {
  const order = (...move: ['app' | 'site', string, ('before' | 'after')?]) =>
    reorderRepositoryPanelItems(repositories, ...move).map(({ id }) => id);
  expect(order('site', 'app')).toEqual(['site', 'app', 'docs']);
  expect(order('app', 'docs', 'after')).toEqual(['docs', 'app', 'site']);
  expect(order('site', 'gone')).toEqual(['app', 'docs', 'site']);
});

test.each([
  ['switch', ' 0123456789abcdef ', 'corvane://switch-repository?id=0123456789abcdef'],
  ['remove', 'a&b=c', 'corvane://remove-repository?id=a%26b%3Dc'],
  ['open', undefined, 'corvane://open-repository'],
  ['reorder', 'a', ''],
])('the address to %s %j is %j', (action, id, url) => {
  expect(repositoryPanelActionUrl(action, id)).toBe(url);
});

test('a new order names at least two repositories, each once', () => {
  const [first, second] = ['0123456789abcdef', 'fedcba9876543210'];
  expect(repositoryPanelReorderUrl([second, ` ${first}`])).toBe(
    `corvane://reorder-repositories?id=${second}&id=${first}`,
  );
  const refused = [[first], [first, first], [first, second.toUpperCase()], [first, 'a b']];
  expect(refused.map(repositoryPanelReorderUrl)).toEqual(['', '', '', '']);
});

test('the header offers worktrees when there are several', () => {
  const currentWorktree = { id: 'a' };
  expect(repositoryHeaderUsesWorktreeSelector({ currentWorktree, worktreeCount: 2 })).toBe(true);
  expect(repositoryHeaderUsesWorktreeSelector({ currentWorktree, worktreeCount: 1 })).toBe(false);
  expect(repositoryHeaderUsesWorktreeSelector({ worktreeCount: 2 })).toBe(false);
});
