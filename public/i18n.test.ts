import { describe, expect, test } from 'vitest';
import {
  createTranslator,
  formatMessage,
  type MessageCatalog,
  normalizeLocaleTag,
  resolveLocalePreference,
} from './i18n.js';

test.each([
  ['zh', undefined, 'zh-CN'],
  [' ZH_tw ', undefined, 'zh-CN'],
  ['EN_us', 'zh-CN', 'en'],
  ['fr', undefined, 'en'],
  ['fr', 'zh-CN', 'zh-CN'],
  ['fr', 'de', 'en'],
  ['zhx', 'zh-CN', 'zh-CN'],
  [undefined, undefined, 'en'],
])('tag %j with fallback %j names the locale %s', (tag, fallback, locale) => {
  expect(normalizeLocaleTag(tag, fallback)).toBe(locale);
});

test.each([
  ['system', ['fr-FR', 'zh-CN', 'en-US'], 'zh-CN'],
  ['', ['zh-HK'], 'zh-CN'],
  ['system', 'de', 'en'],
  ['fr', ['zh-CN'], 'en'],
  ['zh-Hant', ['en'], 'zh-CN'],
])('preference %j with system languages %j gives %s', (language, systemLanguages, locale) => {
  expect(resolveLocalePreference(language, systemLanguages)).toBe(locale);
});

test('placeholders are filled once, and stay visible without a value', () => {
  expect(formatMessage('Select lines {start}-{end}', { start: 3 })).toBe('Select lines 3-{end}');
  expect(formatMessage('{{x}} {a-b} {}', { x: '{x}' })).toBe('{{x}} {a-b} {}');
  expect(formatMessage('{constructor}')).toBe('{constructor}');
});

describe('a translator', () => {
  const messages: MessageCatalog = {
    en: { hello: 'Hello {name}', empty: '' },
    'zh-CN': { bye: '再见' },
  };

  test('falls back from its locale to English, to the fallback, to the key', () => {
    const translate = createTranslator(messages, 'zh_CN');
    expect(translate.locale).toBe('zh-CN');
    expect(translate('bye')).toBe('再见');
    expect(translate('hello', { name: 'Ann' })).toBe('Hello Ann');
    expect(translate('gone {n}', { n: 1 })).toBe('gone 1');
    expect(translate('gone', {}, 'else')).toBe('else');
    expect(translate('empty')).toBe('');
    expect(translate('toString')).toBe('toString');
  });
});
