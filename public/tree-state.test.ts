import { expect, test } from 'vitest';
import {
  normalizeTreeDirectoryStates,
  shouldOpenTreeDirectory,
  treeAncestorDirectories,
  treeDirectoryStateForView,
  treeDirectoryStateScope,
  treeDirectoryStatesFromPreference,
} from './tree-state.js';

test('each worktree and view has its own folders', () => {
  expect(treeDirectoryStateScope({ repoId: ' ', view: 'favorites' })).toBe('default:favorites');
  expect(treeDirectoryStateScope({ repoId: 'notes', view: 'sync' })).toBe('notes:git-changes');
  expect(treeDirectoryStateScope({ repoId: 'notes' })).toBe('notes:all');
});

test('stored folders are read back without what is damaged', () => {
  const kept = { expanded: ['a', 'b'], collapsed: [] };
  const stored = {
    'notes:all': { expanded: ['a', '', 7, 'b', 'a'] },
    'notes:favorites': { expanded: [], collapsed: 'a' },
    '': kept,
  };
  expect(normalizeTreeDirectoryStates(stored)).toEqual({ 'notes:all': kept });
  expect(normalizeTreeDirectoryStates([kept])).toEqual({});
  expect(treeDirectoryStateForView({ view: 'favorites', directoryState: kept })).toEqual(kept);
  expect(treeDirectoryStateForView({ view: 'sync', directoryState: kept }).expanded).toEqual([]);
});

test('the desktop preferences win over what the page stored, even when empty', () => {
  const states = { 'notes:all': { expanded: ['a'], collapsed: [] } };
  const read = (preferences: unknown) =>
    treeDirectoryStatesFromPreference({ preferences, fallbackValue: states });
  expect(read(null)).toEqual(states);
  expect(read({})).toEqual({});
});

test.each([
  [{}, ['opened']],
  [{ hasBroadTreeFilter: true }, ['opened', 'closed', 'both', 'found', 'other']],
  [{ searchActive: true, hasBroadTreeFilter: true }, ['opened', 'found']],
])('with %j the folders %j are open', (view, expected) => {
  const folders = ['opened', 'closed', 'both', 'found', 'other'];
  const sets = {
    expandedDirectories: new Set(['opened', 'both']),
    collapsedDirectories: new Set(['closed', 'both']),
    searchExpandedDirectories: new Set(['opened', 'both']),
    searchCollapsedDirectories: new Set(['closed', 'both']),
    searchAutoExpandedDirectories: new Set(['closed', 'found']),
  };
  const isOpen = (directoryPath: string) =>
    shouldOpenTreeDirectory({
      directoryPath,
      searchActive: false,
      hasBroadTreeFilter: false,
      ...sets,
      ...view,
    });
  expect(folders.filter(isOpen)).toEqual(expected);
});

test('the folders around a file come outermost first', () => {
  expect(treeAncestorDirectories(String.raw`a\b//c.md`)).toEqual(['a', 'a/b']);
  expect(treeAncestorDirectories('c.md')).toEqual([]);
});
