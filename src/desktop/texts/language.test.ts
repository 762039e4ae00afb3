import { describe, expect, test } from 'vitest';
import type { MessageCatalog } from '../../../public/i18n.js';
import { DESKTOP_MESSAGES } from './desktop-messages.js';
import {
  desktopPreferencesForRenderer,
  preferredSystemLanguages,
  resolveDesktopLanguage,
} from './language.js';
import { MAIN_MESSAGES } from './main-messages.js';
import { REPOSITORY_ERROR_MESSAGES } from './repository-errors.js';

/** What both languages of a text have to share. */
function marksOf(text = ''): readonly string[] {
  return (text.match(/\{\w+\}|\n/g) ?? []).sort();
}

test.each<[string, MessageCatalog]>([
  ['desktop', DESKTOP_MESSAGES],
  ['main', MAIN_MESSAGES],
  ['repository errors', REPOSITORY_ERROR_MESSAGES],
])('%s: both languages have the same placeholders and lines', (_name, catalog) => {
  const marks = (locale: 'en' | 'zh-CN') =>
    Object.entries(catalog[locale] ?? {}).map(([key, text]) => [key, ...marksOf(text)]);
  expect(marks('zh-CN')).toEqual(marks('en'));
});

describe('the language', () => {
  test.each([
    ['zh_TW', ['en'], 'zh-CN'],
    ['en-GB', ['zh'], 'en'],
    ['fr', ['zh-CN'], 'en'],
    ['system', ['fr-FR', 'zh-Hant-TW', 'en-US'], 'zh-CN'],
    ['system', ['de-DE'], 'en'],
    [undefined, ['zh-CN'], 'zh-CN'],
  ])('for %s with the system languages %j is %s', (language, systemLanguages, resolved) => {
    expect(resolveDesktopLanguage({ language }, { systemLanguages })).toBe(resolved);
  });

  test('follows the shell only when no system languages are passed', () => {
    const app = { languages: () => [], locale: () => 'zh-CN' };
    expect(preferredSystemLanguages(app)).toEqual(['zh-CN']);
    expect(resolveDesktopLanguage({ language: 'system' }, { app })).toBe('zh-CN');
    expect(resolveDesktopLanguage({}, { app, systemLanguages: [] })).toBe('en');
  });

  test('is handed to pages in place of an older one', () => {
    const stored = { language: 'zh-CN', resolvedLanguage: 'en', mode: 'live' };
    expect(desktopPreferencesForRenderer(stored)).toEqual({
      ...stored,
      resolvedLanguage: 'zh-CN',
    });
    expect(desktopPreferencesForRenderer(['zh-CN'])).toEqual({ resolvedLanguage: 'en' });
  });
});
