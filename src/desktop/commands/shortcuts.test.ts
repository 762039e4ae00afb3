import { expect, test } from 'vitest';
import { readKeys } from '../shell/chromium/keys.js';
import type { KeyInput } from '../shell/types.js';
import {
  desktopRepositoryShortcutFromInput,
  desktopShellShortcutFromInput,
  desktopShortcutActionFromInput,
} from './shortcuts.js';

const text = (action: object | null) => Object.values(action ?? {}).join(' ');

test.each<[string, string, object?]>([
  ['Escape', ''],
  ['Escape', 'close-settings', { isSettingsVisible: true }],
  ['Escape', '', { isSettingsVisible: true, isPanelOpen: true }],
  ['Control+,', 'show-settings general'],
  ['Control+Alt+,', ''],
  ['Meta+Shift+?', 'show-settings shortcuts'],
  ['Meta+m', 'minimize-window', { isMac: true }],
  ['Meta+m', ''],
  ['Meta+Control+F', 'toggle-full-screen', { isMac: true }],
  ['Control+m', '', { isMac: true }],
])('the window hears %s as "%s"', (keys, expected, surroundings) => {
  const state = { isPanelOpen: false, isSettingsVisible: false, isMac: false, ...surroundings };
  expect(text(desktopShellShortcutFromInput(readKeys(keys), state))).toBe(expected);
});

test.each<[string, string, boolean?, Partial<KeyInput>?]>([
  ['Control+o', 'show-repository-panel', true],
  ['Control+Shift+O', ''],
  ['Control+Alt+5', 'switch-repository-at-index 4'],
  ['Control+Alt+0', ''],
  ['Meta+Alt+ArrowLeft', 'previous-repository'],
  ['Meta+Alt+ArrowRight', 'next-repository'],
  ['Meta+Alt+ArrowLeft', '', true],
  // A German keyboard types a bracket by it; on macOS Command types nothing.
  ['Control+Alt+[', '', false, { code: 'Digit8' }],
  ['Meta+Alt+#', 'switch-repository-at-index 2', false, { code: 'Digit3' }],
])('%s chooses "%s"', (keys, expected, isPanelOpen = false, physical = {}) => {
  const input = { ...readKeys(keys), ...physical };
  expect(text(desktopRepositoryShortcutFromInput(input, { isPanelOpen }))).toBe(expected);
});

test('the page is sent what it would do at the same key, once', () => {
  const press = readKeys('Control+s');
  expect(desktopShortcutActionFromInput(press)).toEqual({ command: 'set-mode', mode: 'source' });
  expect(desktopShortcutActionFromInput({ ...press, type: 'keyUp' })).toBeNull();
  // On a German Mac it types a quotation mark, where there is a text.
  const quote = { ...readKeys('Alt+2'), key: '“' };
  expect(desktopShortcutActionFromInput(quote)).toBeNull();
});
