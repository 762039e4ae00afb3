import type { ColorScheme } from '../src/types/preferences.js';
import { trimmedText } from './json-value.js';
import { pagePreference } from './mode-preference.js';

export const THEME_STORAGE_KEY = 'tessen-theme';

export function themeFromStorageValue(value: unknown): ColorScheme {
  return trimmedText(value).toLowerCase() === 'dark' ? 'dark' : 'light';
}

export function nextTheme(theme: unknown): ColorScheme {
  return themeFromStorageValue(theme) === 'dark' ? 'light' : 'dark';
}

export const { read: readThemePreference, write: writeThemePreference } = pagePreference(
  'theme',
  THEME_STORAGE_KEY,
  themeFromStorageValue,
);
