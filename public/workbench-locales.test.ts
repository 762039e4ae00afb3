import { expect, test } from 'vitest';
import { WORKBENCH_MESSAGES } from './workbench-locales.js';

function placeholders(text = ''): string[] {
  return (text.match(/\{\w+\}/g) ?? []).sort();
}

test('a text has the same placeholders in both languages', () => {
  const english = Object.entries(WORKBENCH_MESSAGES.en ?? {});
  expect(english.length).toBeGreaterThan(0);
  for (const [key, text] of english) {
    expect(placeholders(WORKBENCH_MESSAGES['zh-CN']?.[key]), key).toEqual(placeholders(text));
  }
});
