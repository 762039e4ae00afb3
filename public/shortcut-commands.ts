import type { KeyPress } from '../src/types/keyboard.js';
import type { PlainCommand, ShortcutAction } from '../src/types/shortcut-action.js';
import { sidebarTabFromShortcut } from './sidebar-navigation.js';

/** With Command or Ctrl; a capital letter means Shift too. */
const LETTERS: Readonly<Record<string, ShortcutAction | undefined>> = {
  b: { command: 'toggle-sidebar' },
  B: { command: 'toggle-document-outline' },
  C: { command: 'copy-document-path' },
  L: { command: 'copy-document-share-link' },
  G: { command: 'open-document-github' },
  O: { command: 'open-document-source' },
  R: { command: 'reveal-file-manager' },
  E: { command: 'focus-file-tree' },
  w: { command: 'close-current-tab' },
  9: { command: 'switch-last-tab' },
  p: { command: 'set-mode', mode: 'preview' },
  s: { command: 'set-mode', mode: 'source' },
  l: { command: 'set-mode', mode: 'live' },
  k: { command: 'focus-file-search' },
  f: { command: 'find-in-document' },
};

/** Physical keys: on many keyboards the brackets are typed with other keys or not at all. */
function bracketCommand({ code, metaKey, shiftKey }: KeyPress): PlainCommand | null {
  const isBack = code === 'BracketLeft';
  if (!isBack && code !== 'BracketRight') return null;
  if (!shiftKey) return isBack ? 'history-back' : 'history-forward';
  if (!metaKey) return null;
  return isBack ? 'previous-tab' : 'next-tab';
}

/** The command of a key press, in the page and in the desktop app alike; null for text. */
export function shortcutActionFromKey(press: KeyPress): ShortcutAction | null {
  const { key = '', code, metaKey, ctrlKey, shiftKey, altKey, isComposing } = press;
  if (isComposing) return null;
  const tab = sidebarTabFromShortcut(press);
  if (tab !== '') return { command: 'switch-sidebar-tab', tab };
  if (altKey || !(metaKey || ctrlKey)) return null;
  if (key === 'Tab') {
    return ctrlKey && !metaKey ? { command: shiftKey ? 'previous-tab' : 'next-tab' } : null;
  }
  const bracket = bracketCommand(press);
  if (bracket) return { command: bracket };
  const letter = shiftKey ? key.toUpperCase() : key.toLowerCase();
  if (!shiftKey && (letter === 'd' || code === 'KeyD')) return { command: 'toggle-favorite' };
  if (!shiftKey && /^[1-8]$/.test(letter)) {
    return { command: 'switch-tab-at-index', index: Number(letter) - 1 };
  }
  return Object.hasOwn(LETTERS, letter) && (letter !== '9' || !shiftKey)
    ? (LETTERS[letter] ?? null)
    : null;
}
