import { expect, test } from 'vitest';
import {
  createApplicationTranslator,
  createDesktopTranslatorForLanguage,
  translatedFileCount,
} from './translators.js';

test('the process reads the texts of both tables', () => {
  const translate = createApplicationTranslator({ language: 'zh-CN' });
  expect(translate('menu.quit', { app: 'Corvane' })).toBe('退出 Corvane');
  expect(translate('dialog.cancel')).toBe('取消');
});

test('counts files', () => {
  const translate = createDesktopTranslatorForLanguage('system');
  expect(['none', '1', 2].map((count) => translatedFileCount(translate, count))).toEqual([
    '0 files',
    '1 file',
    '2 files',
  ]);
});
