import { expect, test } from 'vitest';
import { windowsStartMenuShortcutOptions } from './upkeep.js';

test('the shortcut of the Start menu shows the program itself', () => {
  expect(windowsStartMenuShortcutOptions('C:\\Corvane.exe', { language: 'zh-CN' })).toEqual({
    target: 'C:\\Corvane.exe',
    description: '在 Corvane 中打开 Git 仓库和 Markdown 文档。',
    icon: 'C:\\Corvane.exe',
    iconIndex: 0,
  });
});
