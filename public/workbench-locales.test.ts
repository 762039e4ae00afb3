/*
 * Compares the workbench texts of the two languages with each other and with the keys used in the
 * page's markup.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import type { MessageCatalog } from './i18n.js';
import { WORKBENCH_MESSAGES } from './workbench-locales.js';

/**
 * Sorted, because word order may differ between languages; repeated placeholders still count.
 */
function placeholders(text = ''): string[] {
  return (text.match(/\{\w+\}/g) ?? []).sort();
}

test('a text has the same placeholders in both languages', () => {
  const { en: english, 'zh-CN': chinese }: MessageCatalog = WORKBENCH_MESSAGES;
  // An empty catalog would otherwise pass, as the loop would check nothing.
  expect(Object.keys(english).length).toBeGreaterThan(0);
  for (const [key, text] of Object.entries(english)) {
    expect(placeholders(chinese[key]), key).toEqual(placeholders(text));
  }
});

test('every text that the page markup asks for exists', () => {
  const page = readFileSync(new URL('index.html', import.meta.url), 'utf8');
  // Also matches suffixed attributes, such as `data-i18n-title`.
  const keys = Array.from(page.matchAll(/ data-i18n[\w-]*="([^"]+)"/g), ([, key]) => key);
  expect(keys.length).toBeGreaterThan(0);
  expect(Object.keys(WORKBENCH_MESSAGES.en)).toEqual(expect.arrayContaining(keys));
});
