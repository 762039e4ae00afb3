import { describe, expect, test } from 'vitest';
import {
  type DocumentTab,
  closeDocumentTab,
  closeDocumentTabsToRight,
  closeOtherDocumentTabs,
  documentTabBehaviorFromModifiers,
  documentTabHistoryAvailability,
  isTreeDocumentNewTabShortcut,
  moveDocumentTabHistory,
  navigateDocumentTab,
  normalizeDocumentTabs,
  removeDocumentTabPath,
  reorderDocumentTabs,
  replaceDocumentTabPath,
  resolveActiveDocumentTabId,
  tabTitleFromPath,
  takeTabsBack,
  treeDocumentTabBehaviorFromModifiers,
  updateActiveDocumentTabLocation,
} from './document-tabs.js';

function at(path: string, hash = '', scrollTop = 0) {
  return { path, hash, scrollTop };
}

/** A tab whose history holds these paths; the last one is current unless told otherwise. */
function tab(id: string, paths: readonly string[], index = paths.length - 1): DocumentTab {
  return {
    id,
    path: paths[index] ?? '',
    history: { entries: paths.map((path) => at(path)), index },
  };
}

const paths = (tabs: readonly DocumentTab[]) => tabs.map(({ path }) => path);
const historyOf = (shown: DocumentTab | undefined) => ({
  paths: shown?.history.entries.map(({ path }) => path),
  index: shown?.history.index,
});

describe('a stored tab list', () => {
  test.each([
    ['a//b/./c.md', 'a/b/c.md'],
    [String.raw` Archive/ a\b.md`, String.raw` Archive/ a\b.md`],
    ['../x.md', undefined],
    ['a/../x.md', undefined],
    ['/etc/x', undefined],
    ['C:/x', undefined],
    ['C:', undefined],
    ['Q: what.md', 'Q: what.md'],
    ['./', undefined],
    [7, undefined],
  ])('reads the path %j as %j', (path, expected) => {
    expect(normalizeDocumentTabs([{ path }])[0]?.path).toBe(expected);
  });

  test.each([
    [at('a.md', 'intro', 12.6), at('a.md', '#intro', 13)],
    [at('a.md', `#${'x'.repeat(600)}`, -4), at('a.md', `#${'x'.repeat(511)}`, 0)],
    [{ path: 'a.md', hash: ' ', scrollTop: 1e9 }, at('a.md', '', 10_000_000)],
    [{ path: 'a.md', scrollTop: Infinity }, at('a.md')],
  ])('reads the location %j as %j', (entry, expected) => {
    expect(normalizeDocumentTabs([{ history: { entries: [entry] } }])[0]?.history).toEqual({
      entries: [expected],
      index: 0,
    });
  });

  test('gives every tab an id of its own', () => {
    const ids = ['tab-1', 'tab-1', 'x'.repeat(129), ' own ', undefined];
    const tabs = normalizeDocumentTabs(ids.map((id) => ({ id, path: 'a.md' })));
    expect(tabs.map(({ id }) => id)).toEqual(['tab-1', 'tab-2', 'tab-3', 'own', 'tab-4']);
  });

  test.each([
    [10, '0.md', 50, 10],
    [55, '6.md', 50, 49],
    [99, '10.md', 50, 49],
    [undefined, '10.md', 50, 49],
  ])('keeps fifty entries around entry %j', (index, first, length, keptIndex) => {
    const entries = Array.from({ length: 60 }, (_, number) => at(`${number}.md`));
    const history = normalizeDocumentTabs([{ history: { entries, index } }])[0]?.history;
    expect(history?.entries[0]?.path).toBe(first);
    expect(history?.entries).toHaveLength(length);
    expect(history?.index).toBe(keptIndex);
  });

  test('may be no list at all', () => {
    expect(normalizeDocumentTabs({ length: 1 })).toEqual([]);
    expect(normalizeDocumentTabs([null, 'a.md', { path: '' }])).toEqual([]);
  });
});

test('the active tab is found by its id, then by its path, else it is the first', () => {
  const tabs = [tab('one', ['a.md']), tab('two', ['b.md'])];
  expect(resolveActiveDocumentTabId({ tabs, activeTabId: 'two', activePath: 'a.md' })).toBe('two');
  expect(resolveActiveDocumentTabId({ tabs, activeTabId: 'x', activePath: './b.md' })).toBe('two');
  expect(resolveActiveDocumentTabId({ tabs, activeTabId: 'x' })).toBe('one');
  expect(resolveActiveDocumentTabId({ tabs: [] })).toBe('');
});

test('a step is taken back alone, whatever happened to the tabs since', () => {
  const tabs = [tab('1', ['a.md', 'b.md'], 0), tab('2', ['c.md']), tab('3', ['d.md'])];
  const before = { tabs, activeTabId: '1' };
  const steps = [
    navigateDocumentTab({ ...before, location: at('e.md') }),
    navigateDocumentTab({ ...before, location: at('e.md'), behavior: 'foreground' }),
    closeDocumentTab({ ...before, targetTabId: '1' }),
  ];
  for (const after of steps) {
    const moved = reorderDocumentTabs({ ...after, sourceTabId: '3', targetTabId: '2' });
    const since = closeDocumentTab({ ...after, tabs: moved, targetTabId: '2' });
    const back = takeTabsBack({ ...since, before, after });
    expect(paths(back.tabs)).toEqual(['a.md', 'd.md']);
    expect(back.activeTabId).toBe('1');
    expect(historyOf(back.tabs[0])).toEqual({ paths: ['a.md', 'b.md'], index: 0 });
  }
});

describe('navigating', () => {
  test('opens the first tab', () => {
    expect(navigateDocumentTab({ tabs: [], location: { path: 'a.md' } })).toEqual({
      tabs: [tab('tab-1', ['a.md'])],
      activeTabId: 'tab-1',
      openedTabId: 'tab-1',
      location: at('a.md'),
    });
  });

  test('drops what lay ahead', () => {
    const tabs = [tab('one', ['a.md', 'b.md', 'c.md'], 0)];
    const result = navigateDocumentTab({ tabs, location: { path: 'd.md' } });
    expect(historyOf(result.tabs[0])).toEqual({ paths: ['a.md', 'd.md'], index: 1 });
    expect(result.tabs[0]?.path).toBe('d.md');
    expect(result.openedTabId).toBe('');
  });

  test('forgets the oldest entry of a full history', () => {
    const tabs = [
      tab(
        'one',
        Array.from({ length: 50 }, (_, number) => `${number}.md`),
      ),
    ];
    const { history } = navigateDocumentTab({ tabs, location: { path: 'new.md' } }).tabs[0] ?? {};
    expect(history?.entries).toHaveLength(50);
    expect(history?.entries[0]?.path).toBe('1.md');
    expect(history?.index).toBe(49);
  });

  test('to the place that is shown keeps its scroll position', () => {
    const tabs = normalizeDocumentTabs([{ history: { entries: [at('a.md', '#x', 90)] } }]);
    expect(navigateDocumentTab({ tabs, location: at('a.md', '#x', 5) })).toMatchObject({
      tabs,
      location: at('a.md', '#x', 90),
    });
  });

  test.each([
    ['background', 'one'],
    ['foreground', 'tab-1'],
  ] as const)('in the %s adds a tab, also for a document that is open', (behavior, active) => {
    const tabs = [tab('one', ['a.md'])];
    const result = navigateDocumentTab({ tabs, behavior, location: { path: 'a.md' } });
    expect(paths(result.tabs)).toEqual(['a.md', 'a.md']);
    expect(result).toMatchObject({ activeTabId: active, openedTabId: 'tab-1' });
  });

  test('out of the repository changes nothing', () => {
    const tabs = [tab('one', ['a.md'])];
    const result = navigateDocumentTab({
      tabs,
      behavior: 'foreground',
      location: { path: '../b' },
    });
    expect(result).toMatchObject({ tabs, activeTabId: 'one', openedTabId: '' });
  });
});

test('going back and forward moves within the history and stops at its ends', () => {
  const tabs = [tab('one', ['a.md', 'b.md'])];
  expect(documentTabHistoryAvailability({ tabs })).toEqual({
    canGoBack: true,
    canGoForward: false,
  });
  const back = moveDocumentTabHistory({ tabs, direction: -3 });
  expect(back.location).toEqual(at('a.md'));
  expect(back.tabs[0]).toEqual(tab('one', ['a.md', 'b.md'], 0));
  expect(moveDocumentTabHistory({ tabs: back.tabs, direction: -1 }).tabs).toEqual(back.tabs);
  expect(moveDocumentTabHistory({ tabs: back.tabs, direction: 0 }).tabs).toEqual(back.tabs);
  expect(moveDocumentTabHistory({ tabs: back.tabs, direction: 1 }).tabs).toEqual(tabs);
  expect(documentTabHistoryAvailability({ tabs: [] })).toEqual({
    canGoBack: false,
    canGoForward: false,
  });
});

test('the place in the shown document is remembered in its entry', () => {
  const tabs = [tab('one', ['a.md', 'b.md'], 0)];
  const result = updateActiveDocumentTabLocation({ tabs, location: { scrollTop: 40 } });
  expect(result.location).toEqual(at('a.md', '', 40));
  expect(historyOf(result.tabs[0])).toEqual({ paths: ['a.md', 'b.md'], index: 0 });
  expect(updateActiveDocumentTabLocation({ tabs, location: { path: '/x' } }).tabs).toEqual(tabs);
});

describe('closing', () => {
  const tabs = [tab('one', ['a.md']), tab('two', ['b.md']), tab('three', ['c.md'])];

  test.each([
    ['two', 'two', 'three'],
    ['three', 'three', 'two'],
    ['one', 'two', 'one'],
    ['one', 'unknown', 'one'],
  ])('with %s active, closing %s activates %s', (activeTabId, targetTabId, next) => {
    expect(closeDocumentTab({ tabs, activeTabId, targetTabId }).activeTabId).toBe(next);
  });

  test('the only tab leaves none', () => {
    expect(closeDocumentTab({ tabs: tabs.slice(0, 1), targetTabId: 'one' })).toEqual({
      tabs: [],
      activeTabId: '',
      openedTabId: '',
      location: null,
    });
  });

  test('the others keeps one', () => {
    expect(paths(closeOtherDocumentTabs({ tabs, targetTabId: 'two' }).tabs)).toEqual(['b.md']);
    const unchanged = closeOtherDocumentTabs({ tabs, activeTabId: 'two', targetTabId: 'unknown' });
    expect(unchanged).toMatchObject({ tabs, activeTabId: 'one' });
  });

  test.each([
    ['three', 'two', ['a.md', 'b.md'], 'two'],
    ['one', 'two', ['a.md', 'b.md'], 'one'],
    ['two', 'three', ['a.md', 'b.md', 'c.md'], 'two'],
    ['two', 'unknown', ['a.md', 'b.md', 'c.md'], 'two'],
  ])('with %s active, all right of %s', (activeTabId, targetTabId, left, next) => {
    const result = closeDocumentTabsToRight({ tabs, activeTabId, targetTabId });
    expect(paths(result.tabs)).toEqual(left);
    expect(result.activeTabId).toBe(next);
  });
});

test.each([
  ['three', 'one', 'before', ['c.md', 'a.md', 'b.md']],
  ['one', 'two', 'after', ['b.md', 'a.md', 'c.md']],
  ['one', 'one', 'after', ['a.md', 'b.md', 'c.md']],
  ['one', 'unknown', 'before', ['a.md', 'b.md', 'c.md']],
] as const)('dragging %s to %s (%s)', (sourceTabId, targetTabId, placement, order) => {
  const tabs = [tab('one', ['a.md']), tab('two', ['b.md']), tab('three', ['c.md'])];
  expect(paths(reorderDocumentTabs({ tabs, sourceTabId, targetTabId, placement }))).toEqual(order);
});

test('a renamed file is renamed in every history', () => {
  const tabs = [tab('one', ['a.md', 'x.md', 'a.md'], 1), tab('two', ['a.md'])];
  expect(replaceDocumentTabPath({ tabs, fromPath: 'a.md', toPath: 'b.md' })).toEqual([
    tab('one', ['b.md', 'x.md', 'b.md'], 1),
    tab('two', ['b.md']),
  ]);
  expect(replaceDocumentTabPath({ tabs, fromPath: 'a.md', toPath: '../b.md' })).toEqual(tabs);
});

describe('a deleted file', () => {
  test.each([
    [['a', 'b', 'a'], 2, ['b'], 0],
    [['a', 'b', 'c'], 0, ['b', 'c'], 0],
    [['b', 'a', 'c', 'a'], 2, ['b', 'c'], 1],
    [['b', 'a', 'c'], 1, ['b', 'c'], 0],
  ])('leaves the history %j at %i', (entries, index, left, leftIndex) => {
    const result = removeDocumentTabPath({ tabs: [tab('one', entries, index)], filePath: 'a' });
    expect(result.tabs).toEqual([tab('one', left, leftIndex)]);
  });

  test('closes a tab that showed nothing else', () => {
    const tabs = [tab('one', ['b.md']), tab('two', ['a.md']), tab('three', ['c.md'])];
    const result = removeDocumentTabPath({ tabs, activeTabId: 'two', filePath: 'a.md' });
    expect(result).toMatchObject({ tabs: [tabs[0], tabs[2]], activeTabId: 'three' });
  });
});

test.each([
  [String.raw`docs\guide.md`, 'guide.md'],
  ['docs/', 'docs'],
  ['/', '/'],
  ['', 'Untitled'],
])('the tab of %j is titled %j', (path, title) => {
  expect(tabTitleFromPath(path)).toBe(title);
});

test('Command and Control open a document in a tab of its own', () => {
  expect(documentTabBehaviorFromModifiers({ shiftKey: true })).toBe('current');
  expect(documentTabBehaviorFromModifiers({ ctrlKey: true })).toBe('background');
  expect(documentTabBehaviorFromModifiers({ metaKey: true, shiftKey: true })).toBe('foreground');
  expect(treeDocumentTabBehaviorFromModifiers({ metaKey: true })).toBe('foreground');
  expect(treeDocumentTabBehaviorFromModifiers({})).toBe('current');
});

test.each([
  [{ key: 'enter', metaKey: true }, true],
  [{ key: 'Enter' }, false],
  [{ key: 'Enter', ctrlKey: true, shiftKey: true }, false],
  [{ key: 'Enter', ctrlKey: true, isComposing: true }, false],
])('the key press %j opens a tree file in a new tab: %j', (event, expected) => {
  expect(isTreeDocumentNewTabShortcut(event)).toBe(expected);
});
