import { expect, test } from 'vitest';
import { MODE_STORAGE_KEY, readModePreference, writeModePreference } from './mode-preference.js';
import {
  THEME_STORAGE_KEY,
  nextTheme,
  readThemePreference,
  writeThemePreference,
} from './theme-preference.js';

function storageWith(entries: Readonly<Record<string, string>> = {}) {
  const stored = new Map(Object.entries(entries));
  return {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
  };
}

const closedStorage = {
  getItem: (): never => {
    throw new Error('denied');
  },
  setItem: (): never => {
    throw new Error('denied');
  },
};

test.each([
  ['source', 'source'],
  ['Source', 'preview'],
])('the stored view mode %j is %s', (stored, mode) => {
  expect(readModePreference({ storage: storageWith({ [MODE_STORAGE_KEY]: stored }) })).toBe(mode);
});

test('the desktop preferences win over the storage, whatever they hold', () => {
  const storage = storageWith({ [MODE_STORAGE_KEY]: 'live', [THEME_STORAGE_KEY]: ' DARK ' });
  expect(readModePreference({ preferences: { mode: 'edit' }, storage })).toBe('preview');
  expect(readModePreference({ preferences: {}, storage })).toBe('live');
  expect(readThemePreference({ preferences: { theme: 'light' }, storage })).toBe('light');
  expect(readThemePreference({ preferences: null, storage })).toBe('dark');
});

test('a written choice is normalised and read again', () => {
  const storage = storageWith();
  expect(writeModePreference('edit', { storage })).toBe('preview');
  expect(writeThemePreference(nextTheme('light'), { storage })).toBe('dark');
  expect(readThemePreference({ storage })).toBe('dark');
});

test('a closed storage is no failure', () => {
  expect(readModePreference({ storage: closedStorage })).toBe('preview');
  expect(readThemePreference({ storage: closedStorage })).toBe('light');
  expect(writeModePreference('live', { storage: closedStorage })).toBe('live');
});
