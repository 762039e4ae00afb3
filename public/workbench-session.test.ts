/*
 * Feeds damaged, oversized and partial data to the session functions and checks what survives.
 * Most cases pass through `cleaned`, which stores a single session under one worktree and reads it
 * back, so they exercise the same path as a stored map. The rest cover the choice of the active
 * tab, a file asked for at launch and the form in which a workbench is stored.
 */
import { describe, expect, test } from 'vitest';
import {
  normalizeWorkbenchSessions,
  serializeWorkbenchSession,
  workbenchSessionForLaunch,
  workbenchSessionForRepo,
} from './workbench-session.js';

/**
 * Gives null when nothing in the session is worth keeping.
 */
function cleaned(session: unknown) {
  return workbenchSessionForRepo({ here: session }, 'here');
}

const shortTabs = (...paths: readonly string[]) => paths.map((path) => ({ path }));

describe('a stored map of sessions', () => {
  test('keeps the fifty that came first', () => {
    // The keys need a prefix: plain numbers as keys would be ordered by value, not by insertion.
    const stored = Array.from({ length: 51 }, (_, number) => [`tree-${number}`, { tabs: [] }]);
    const ids = Object.keys(normalizeWorkbenchSessions(Object.fromEntries(stored)));
    expect(ids).toHaveLength(50);
    expect(ids.at(-1)).toBe('tree-49');
  });

  test('drops what is no session', () => {
    // An empty worktree id, values that are no session objects, and an active path alone, which
    // says nothing without tabs or tree state.
    const stored = {
      '': { tabs: [] },
      list: [],
      text: 'a.md',
      empty: {},
      path: { activeTabPath: 'a' },
    };
    expect(normalizeWorkbenchSessions(stored)).toEqual({});
    expect(normalizeWorkbenchSessions([{ tabs: [] }])).toEqual({});
  });

  test('answers only for worktrees that it holds', () => {
    // Every object inherits `constructor`, so only own keys may count. `JSON.parse` makes
    // `__proto__` an own key, which is then an ordinary worktree id.
    expect(workbenchSessionForRepo({}, 'constructor')).toBeNull();
    expect(workbenchSessionForRepo(JSON.parse('{"__proto__":{"tabs":[]}}'), '__proto__')).toEqual({
      tabs: [],
      activeTabPath: '',
    });
  });
});

describe('a stored session', () => {
  test('of plain paths keeps each once', () => {
    // The leading space belongs to the file name and stays. The repeated path goes, as do the two
    // that climb out, the one with a drive and the number.
    const stored = ['a.md', ' b/c.md', 'a.md', '../c.md', 'd/../e.md', 'C:/f', 7];
    expect(cleaned({ tabs: stored })).toEqual({
      tabs: shortTabs('a.md', ' b/c.md'),
      activeTabPath: 'a.md',
    });
  });

  test('keeps one tab for each id, also beside a tab without one', () => {
    // The plain 'a.md' stays although its path is taken, because the other tab has an id. The
    // third entry repeats the id 'x' and is dropped despite its different path.
    const tabs = [{ id: 'x', path: 'a.md' }, 'a.md', { id: 'x', path: 'b.md' }];
    expect(cleaned({ tabs })?.tabs).toEqual([{ id: 'x', path: 'a.md' }, { path: 'a.md' }]);
  });

  test('keeps twenty tabs', () => {
    const tabs = Array.from({ length: 25 }, (_, number) => `${number}.md`);
    expect(cleaned({ tabs })?.tabs).toEqual(shortTabs(...tabs.slice(0, 20)));
  });

  test('takes the path of a tab from its history', () => {
    // The entry with an absolute path is dropped, and index 0 still points to 'a.md', which
    // replaces 'old.md'. The second tab has no entries, so its history is built from its own path.
    const entries = [
      { path: 'a.md', hash: 'top', scrollTop: 2e7 },
      { path: '/b.md' },
      { path: 'c.md' },
    ];
    const tab = { id: 'x', path: 'old.md', history: { entries, index: 0 } };
    expect(cleaned({ tabs: [tab, { ...tab, id: 'y', history: { entries: [] } }] })?.tabs).toEqual([
      {
        id: 'x',
        path: 'a.md',
        history: {
          entries: [
            { path: 'a.md', hash: '#top', scrollTop: 2e7 },
            { path: 'c.md', hash: '', scrollTop: 0 },
          ],
          index: 0,
        },
      },
      {
        id: 'y',
        path: 'old.md',
        history: { entries: [{ path: 'old.md', hash: '', scrollTop: 0 }], index: 0 },
      },
    ]);
  });

  test.each([
    [
      { activeTabId: 'two', activeTabPath: 'a.md' },
      { activeTabId: 'two', activeTabPath: 'b.md' },
    ],
    [
      { activeTabId: 'gone', activeTabPath: 'b.md' },
      { activeTabId: 'two', activeTabPath: 'b.md' },
    ],
    [{ activeTabId: 'gone', activeTabPath: 'c.md' }, { activeTabPath: 'c.md' }],
    [{ activeTabId: 'gone', activeTabPath: 'd.md' }, { activeTabPath: 'a.md' }],
  ])('with %j starts at %j', (stored, active) => {
    // In the order of the cases: a known id beats the path; an unknown id falls back to the path;
    // a tab without an id is active by path alone; and when neither matches, the first tab's path
    // is used without its id.
    const tabs = [{ id: 'one', path: 'a.md' }, { id: 'two', path: 'b.md' }, { path: 'c.md' }];
    expect(cleaned({ tabs, ...stored })).toEqual({ tabs, ...active });
  });

  test('may remember only the file tree', () => {
    const focus = { itemType: 'directory', path: 'docs' };
    expect(cleaned({ treeScrollTop: 120.6, treeFocus: focus })).toEqual({
      activeTabPath: '',
      treeScrollTop: 121,
      treeFocus: focus,
    });
    // A negative position and a wrongly cased item type are both refused, which leaves nothing to
    // remember.
    expect(cleaned({ treeScrollTop: -5, treeFocus: { itemType: 'File', path: 'a' } })).toBeNull();
  });
});

describe('a file asked for at launch', () => {
  const tabs = [
    { id: 'one', path: 'a.md' },
    { id: 'two', path: 'b.md' },
    { id: 'three', path: 'b.md' },
  ];
  // Two tabs show 'b.md', and the active one is the later of them, so asking for that file must
  // not switch to 'two'.
  const sessions = { here: { tabs, activeTabId: 'three', treeScrollTop: 7 } };

  test.each([
    ['b.md', 'three'],
    ['a.md', 'one'],
  ])('%s is shown by the tab that has it', (file, activeTabId) => {
    expect(workbenchSessionForLaunch(sessions, 'here', file)).toEqual({
      tabs,
      activeTabId,
      activeTabPath: file,
      treeScrollTop: 7,
    });
  });

  test('gets a tab of its own, in place of the first when there are too many', () => {
    // Exactly at the limit, so the new tab makes twenty-one and pushes out '0.md'.
    const full = Array.from({ length: 20 }, (_, number) => `${number}.md`);
    expect(workbenchSessionForLaunch({ here: { tabs: full } }, 'here', 'new.md')).toEqual({
      tabs: shortTabs(...full.slice(1), 'new.md'),
      activeTabPath: 'new.md',
    });
    // A launch file is enough to make a session where none was stored.
    expect(workbenchSessionForLaunch({}, 'here', 'new.md')).toEqual({
      tabs: shortTabs('new.md'),
      activeTabPath: 'new.md',
    });
  });

  test('outside the repository is ignored', () => {
    // The stored session comes back as it was, with its own active tab.
    expect(workbenchSessionForLaunch(sessions, 'here', '../x.md')?.activeTabId).toBe('three');
    expect(workbenchSessionForLaunch({}, 'here', '/x.md')).toBeNull();
  });
});

test('a workbench without tabs is stored as such', () => {
  // The only tab has an unusable path, yet the result is an empty list rather than null.
  expect(serializeWorkbenchSession({ tabs: [{ path: '/x' }], treeFocus: null })).toEqual({
    tabs: [],
    activeTabPath: '',
  });
});
