import { expect, test } from 'vitest';
import { GitRepositoryNotFoundError } from '../../server/git-errors.js';
import {
  createApplicationTranslator,
  localizeDesktopHomeError,
  windowsStartMenuShortcutOptions,
} from './translators.js';

const CHINESE = { language: 'zh-CN' };

test('the process reads the texts of both tables', () => {
  const translate = createApplicationTranslator(CHINESE);
  expect(translate('menu.quit', { app: 'Corvane' })).toBe('退出 Corvane');
  expect(translate('dialog.cancel')).toBe('取消');
});

test('the shortcut of the Start menu shows the program itself', () => {
  expect(windowsStartMenuShortcutOptions('C:\\Corvane.exe', CHINESE)).toEqual({
    target: 'C:\\Corvane.exe',
    description: '在 Corvane 中打开 Git 仓库和 Markdown 文档。',
    icon: 'C:\\Corvane.exe',
    iconIndex: 0,
  });
});

test('the home page tells a chosen folder from a repository that was known', () => {
  const error = new GitRepositoryNotFoundError('/notes');
  const text = (kind: 'repository-selection' | 'startup-repository') =>
    localizeDesktopHomeError({ kind, path: '/notes', error }).split('\n');
  expect(text('repository-selection')[0]).toBe('Could not open this folder: /notes');
  expect(text('startup-repository')[0]).toBe(
    'The previously opened repository is unavailable: /notes',
  );
  expect(localizeDesktopHomeError(null)).toBe('');
});
