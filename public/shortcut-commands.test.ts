import { expect, test } from 'vitest';
import type { KeyPress } from '../src/types/keyboard.js';
import {
  type Shortcut,
  SHORTCUTS,
  shortcutActionFromKey,
  typesWithOption,
} from './shortcut-commands.js';

/** "Meta+Shift+[" and the like; letters come as the keyboard produces them. */
function press(keys: string, more: KeyPress = {}): KeyPress {
  const names = keys.split('+');
  const key = names.at(-1) ?? '';
  const has = (name: string) => names.includes(name);
  const code = { '[': 'BracketLeft', ']': 'BracketRight' }[key] ?? '';
  return {
    key: has('Shift') && key.length === 1 ? key.toUpperCase() : key,
    code,
    metaKey: has('Meta'),
    ctrlKey: has('Ctrl'),
    shiftKey: has('Shift'),
    altKey: has('Alt'),
    ...more,
  };
}

test.each<[string, string]>([
  ['Alt+2', 'switch-sidebar-tab favorites'],
  ['Alt+Shift+2', ''],
  ['Alt+x', ''],
  ['Meta+Shift+[', 'previous-tab'],
  ['Ctrl+Shift+[', ''],
  ['Ctrl+Shift+Tab', 'previous-tab'],
  ['Ctrl+Tab', 'next-tab'],
  ['Ctrl+[', 'history-back'],
  ['Meta+]', 'history-forward'],
  ['b', ''],
  ['Ctrl+d', 'toggle-favorite'],
  ['Ctrl+Shift+d', ''],
  ['Ctrl+b', 'toggle-sidebar'],
  ['Ctrl+Shift+b', 'toggle-document-outline'],
  ['Ctrl+c', ''],
  ['Meta+Shift+c', 'copy-document-path'],
  ['Ctrl+5', 'switch-tab-at-index 4'],
  ['Ctrl+9', 'switch-last-tab'],
  ['Ctrl+Shift+9', ''],
  ['Ctrl+l', 'set-mode live'],
  ['Ctrl+Shift+l', 'copy-document-share-link'],
  ['Ctrl+Alt+l', ''],
])('%s means "%s"', (keys, expected) => {
  const action = shortcutActionFromKey(press(keys));
  expect(Object.values(action ?? {}).join(' ')).toBe(expected);
  expect(shortcutActionFromKey(press(keys, { isComposing: true }))).toBeNull();
  expect(shortcutActionFromKey(press(keys, { keyCode: 229 }))).toBeNull();
});

test.each([
  ['a German quotation mark', { key: '“', code: 'Digit2' }, true],
  ['a part of a dash on Windows', { key: '1', code: 'Numpad1' }, true],
  ['the digit itself', { key: '2', code: 'Digit2' }, false],
  ['with Command', { key: '™', code: 'Digit2', metaKey: true }, false],
])('Option and a digit may be text: %s', (_name, keys, expected) => {
  expect(typesWithOption({ ...keys, altKey: true })).toBe(expected);
});

test.each<[string, Shortcut]>(Object.entries(SHORTCUTS))(
  'the keys of %s ask for its command',
  (_name, { keys, action = null }) => {
    const pressed = keys.replace('Command', 'Meta').replace('Option', 'Alt');
    expect(shortcutActionFromKey(press(pressed))).toEqual(action);
  },
);
