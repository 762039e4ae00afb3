import { expect, test } from 'vitest';
import { normalizeDesktopPreferences, patchDesktopPreferences } from './preferences.js';

const OLDER = normalizeDesktopPreferences({});

test('an installation without preferences keeps its looks, a new one gets today’s', () => {
  expect(OLDER).toMatchObject({
    colorMode: 'light',
    fileTreeMode: 'all',
    legacyThemeMigrationPending: true,
  });
  const fresh = normalizeDesktopPreferences(null, { newInstall: true });
  expect(fresh).toMatchObject({ colorMode: 'system', fileTreeMode: 'content' });
  expect(fresh).not.toHaveProperty('legacyThemeMigrationPending');
});

test('an older theme stands in for the colour mode', () => {
  const preferences = normalizeDesktopPreferences({ theme: 'dark' });
  expect(preferences.colorMode).toBe('dark');
  expect(preferences).not.toHaveProperty('theme');
  expect(preferences).not.toHaveProperty('legacyThemeMigrationPending');
});

test('only a colour mode ends the wait for the page’s older one', () => {
  const pending = 'legacyThemeMigrationPending';
  expect(patchDesktopPreferences(OLDER, { mode: 'live' })).toHaveProperty(pending, true);
  expect(patchDesktopPreferences(OLDER, { colorMode: 'dark' })).not.toHaveProperty(pending);
  expect(patchDesktopPreferences(OLDER, { colorMode: '' })).not.toHaveProperty(pending);
});

test.each([
  [{ mode: 'live' }, { mode: 'split' }, {}],
  [{ sourcePreviewRatio: 30 }, { sourcePreviewRatio: 80 }, {}],
  [{ sourcePreviewRatio: 30 }, { sourcePreviewRatio: 50 }, { sourcePreviewRatio: 50 }],
  [{ updateAvailableVersion: '2.0.0' }, { updateAvailableVersion: '' }, {}],
  [{ sidebarWidth: 300 }, { sidebarWidth: 300.5 }, {}],
  [
    { treeDirectories: { 'notes:all': { expanded: ['docs'], collapsed: [] } } },
    { treeDirectories: { 'notes:favorites': { expanded: [], collapsed: ['docs'] } } },
    { treeDirectories: { 'notes:favorites': { expanded: [], collapsed: ['docs'] } } },
  ],
  [{ of: 'a later version' }, { mode: 'source' }, { of: 'a later version', mode: 'source' }],
])('%j changed by %j', (stored, patch, expected) => {
  const before = normalizeDesktopPreferences({ colorMode: 'dark', ...stored });
  const after = patchDesktopPreferences(before, patch);
  const plain = normalizeDesktopPreferences({ colorMode: 'dark' });
  expect(after).toEqual({ ...plain, ...expected });
});
