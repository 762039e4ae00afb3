import { describe, expect, test } from 'vitest';
import {
  DEFAULT_USER_PREFERENCES,
  LEGACY_USER_PREFERENCES,
  effectiveColorScheme,
  normalizeColorMode,
  normalizeLanguagePreference,
  normalizeUserPreferences,
  preferencePatch,
  resolveLanguagePreference,
  shouldRebuildFileTreeForPreferences,
} from './settings-preferences.js';

describe('stored preferences', () => {
  test.each([null, [], 'dark', {}])('%j gives the defaults asked for', (stored) => {
    expect(normalizeUserPreferences(stored)).toEqual(DEFAULT_USER_PREFERENCES);
    expect(normalizeUserPreferences(stored, { defaults: LEGACY_USER_PREFERENCES })).toEqual({
      ...DEFAULT_USER_PREFERENCES,
      colorMode: 'light',
      fileTreeMode: 'all',
    });
  });

  test.each([
    [{ language: ' ZH-CN ' }, { language: 'zh-CN' }],
    [{ language: 'fr' }, {}],
    [{ colorMode: 'Light', theme: 'dark' }, { colorMode: 'light' }],
    [{ theme: 'dark' }, { colorMode: 'dark' }],
    [{ colorMode: '', theme: 'dark' }, { colorMode: 'dark' }],
    [{ theme: 'Dark' }, {}],
    [{ documentFontSize: '18' }, { documentFontSize: 18 }],
    [{ documentFontSize: 13 }, {}],
    [{ documentFontSize: 16.5 }, {}],
    [{ showDocumentTitles: 'FALSE' }, { showDocumentTitles: false }],
    [{ showDocumentTitles: 'no' }, {}],
    [{ gitRemoteCheckIntervalMinutes: 60, mode: 'live' }, { gitRemoteCheckIntervalMinutes: 60 }],
    [{ gitRemoteCheckIntervalMinutes: 15 }, {}],
    // As a number, `true` would be one minute.
    [{ gitRemoteCheckIntervalMinutes: true }, {}],
  ])('%j is read as %j', (stored, expected) => {
    expect(normalizeUserPreferences(stored)).toEqual({ ...DEFAULT_USER_PREFERENCES, ...expected });
  });
});

test('a fallback must itself be valid', () => {
  expect(normalizeColorMode('blue', 'dark')).toBe('dark');
  expect(normalizeColorMode('blue', 'Light')).toBe('system');
  expect(normalizeLanguagePreference('fr', 'ZH-cn')).toBe('zh-CN');
});

test('a change of one preference holds nothing else', () => {
  expect(preferencePatch('colorMode', 'DARK')).toEqual({ colorMode: 'dark' });
  expect(preferencePatch('documentFontSize', 99)).toEqual({ documentFontSize: 16 });
  expect(preferencePatch('theme', 'dark')).toBeNull();
  expect(preferencePatch('constructor', 'dark')).toBeNull();
});

test('the file tree is drawn again only for the preferences that show in it', () => {
  const rebuild = (next: object) => shouldRebuildFileTreeForPreferences({ language: 'en' }, next);
  expect(rebuild({ fileTreeMode: 'all' })).toBe(true);
  expect(rebuild({ showDocumentTitles: false })).toBe(true);
  expect(rebuild({ language: 'zh-CN', fileTreeMode: 'Content' })).toBe(false);
});

test.each([
  ['en', ['zh-CN'], 'en'],
  ['system', ['fr-FR', 'zh_TW'], 'zh-CN'],
  ['fr', ['zh-CN'], 'zh-CN'],
  ['system', [], 'en'],
])('language %j on a system with %j is %s', (language, systemLanguages, locale) => {
  expect(resolveLanguagePreference(language, { systemLanguages })).toBe(locale);
});

test('an unknown colour mode follows the system', () => {
  expect(effectiveColorScheme('blue', { systemDark: true })).toBe('dark');
  expect(effectiveColorScheme('system')).toBe('light');
  expect(effectiveColorScheme('light', { systemDark: true })).toBe('light');
});
