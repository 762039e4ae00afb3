import { expect, test } from 'vitest';
import {
  getKeyboardShortcutGroups,
  isKeyboardShortcutsHelpShortcut,
  keyboardShortcutsPlainText,
} from './keyboard-shortcuts.js';

test('every shortcut has a text in both languages', () => {
  for (const locale of ['en', 'zh-CN']) {
    const groups = getKeyboardShortcutGroups(locale);
    const texts = groups.flatMap(({ title, shortcuts }) => [
      title,
      ...shortcuts.map(({ action }) => action),
    ]);
    expect(texts.filter((text) => text.startsWith('shortcut'))).toEqual([]);
  }
  expect(getKeyboardShortcutGroups('zh-TW')[2]).toEqual({
    title: '显示模式',
    shortcuts: [
      { keys: 'Command+P', action: 'Preview' },
      { keys: 'Command+S', action: 'Source' },
      { keys: 'Command+L', action: 'Live' },
    ],
  });
});

test('the plain text aligns the actions behind the keys', () => {
  const lines = keyboardShortcutsPlainText().split('\n');
  expect(lines.slice(0, 4)).toEqual([
    'Keyboard Shortcuts',
    '',
    'Repository',
    'Command+O           Open Repository Panel',
  ]);
  expect(lines).toContain('Command+Option+Right  Next Repository');
  expect(lines.slice(-3)).toEqual([
    'Command+?           Open Keyboard Shortcuts',
    '',
    'Corvane auto-saves Source and Live edits.',
  ]);
});

test.each([
  [{ metaKey: true, shiftKey: true, key: '?' }, true],
  [{ ctrlKey: true, shiftKey: true, key: '_', code: 'Slash' }, true],
  [{ metaKey: true, key: '?' }, false],
  [{ shiftKey: true, code: 'Slash' }, false],
  [{ metaKey: true, shiftKey: true, altKey: true, code: 'Slash' }, false],
  [{ metaKey: true, shiftKey: true, isComposing: true, key: '?' }, false],
])('the key press %j opens the listing: %j', (event, expected) => {
  expect(isKeyboardShortcutsHelpShortcut(event)).toBe(expected);
});
