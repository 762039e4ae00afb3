import type { KeyPress } from '../src/types/keyboard.js';
import type { ShortcutAction } from '../src/types/shortcut-action.js';
import { isForInputMethod } from './input-method.js';

export interface Shortcut {
  /** Where there is no Command key, Ctrl stands for it, and Alt for Option. */
  readonly keys: string;
  /** What it asks of the workbench. */
  readonly action?: ShortcutAction;
}

/**
 * The keys of commands, by their names in the help: page and desktop app act by them, and menus,
 * tooltips and the help show them.
 */
export const SHORTCUTS = {
  // The desktop app hears these three itself.
  openRepository: { keys: 'Command+O' },
  openAnotherRepository: { keys: 'Command+0' },
  openSettings: { keys: 'Command+,' },
  openShortcuts: { keys: 'Command+?' },
  activeTab: { keys: 'Command+Enter' },

  previousTab: { keys: 'Command+Shift+[', action: { command: 'previous-tab' } },
  nextTab: { keys: 'Command+Shift+]', action: { command: 'next-tab' } },
  previousTabWindows: { keys: 'Ctrl+Shift+Tab', action: { command: 'previous-tab' } },
  nextTabWindows: { keys: 'Ctrl+Tab', action: { command: 'next-tab' } },
  switchLastTab: { keys: 'Command+9', action: { command: 'switch-last-tab' } },
  closeTab: { keys: 'Command+W', action: { command: 'close-current-tab' } },
  back: { keys: 'Command+[', action: { command: 'history-back' } },
  forward: { keys: 'Command+]', action: { command: 'history-forward' } },

  findDocument: { keys: 'Command+F', action: { command: 'find-in-document' } },
  toggleFavorite: { keys: 'Command+D', action: { command: 'toggle-favorite' } },
  copyDocumentPath: { keys: 'Command+Shift+C', action: { command: 'copy-document-path' } },
  copyShareLink: { keys: 'Command+Shift+L', action: { command: 'copy-document-share-link' } },
  openGitHub: { keys: 'Command+Shift+G', action: { command: 'open-document-github' } },
  openSource: { keys: 'Command+Shift+O', action: { command: 'open-document-source' } },
  revealFile: { keys: 'Command+Shift+R', action: { command: 'reveal-file-manager' } },

  preview: { keys: 'Command+P', action: { command: 'set-mode', mode: 'preview' } },
  source: { keys: 'Command+S', action: { command: 'set-mode', mode: 'source' } },
  live: { keys: 'Command+L', action: { command: 'set-mode', mode: 'live' } },

  toggleSidebar: { keys: 'Command+B', action: { command: 'toggle-sidebar' } },
  showAllView: { keys: 'Option+1', action: { command: 'switch-sidebar-tab', tab: 'all' } },
  showFavoritesView: {
    keys: 'Option+2',
    action: { command: 'switch-sidebar-tab', tab: 'favorites' },
  },
  showSyncView: { keys: 'Option+3', action: { command: 'switch-sidebar-tab', tab: 'sync' } },
  toggleOutline: { keys: 'Command+Shift+B', action: { command: 'toggle-document-outline' } },
  focusSearch: { keys: 'Command+K', action: { command: 'focus-file-search' } },
  focusTree: { keys: 'Command+Shift+E', action: { command: 'focus-file-tree' } },
} as const satisfies Readonly<Record<string, Shortcut>>;

const BRACKETS = new Map([
  ['BracketLeft', '['],
  ['BracketRight', ']'],
]);

function digitOf({ key = '', code = '' }: KeyPress): string {
  return /^(?:Digit|Numpad)(\d)$/.exec(code)?.[1] ?? key;
}

/**
 * On a Mac every digit types a character with Option, as the closing quotation mark on German
 * keyboards; and on Windows Alt with 0150 on the number pad a dash. Where somebody writes it is text.
 */
export function typesWithOption(press: KeyPress): boolean {
  const { key = '', code = '', altKey, metaKey, ctrlKey } = press;
  if (!altKey || metaKey || ctrlKey) return false;
  return key !== digitOf(press) || code.startsWith('Numpad');
}

/** A key press as the shortcuts are written; empty for one that types text. */
function keysOf(press: KeyPress): string {
  const { key = '', code = '', metaKey, ctrlKey, shiftKey, altKey } = press;
  if (isForInputMethod(press)) return '';
  if (altKey) return metaKey || ctrlKey || shiftKey ? '' : `Option+${digitOf(press)}`;
  if (!metaKey && !ctrlKey) return '';
  const shift = shiftKey ? 'Shift+' : '';
  if (key === 'Tab') return ctrlKey && !metaKey ? `Ctrl+${shift}Tab` : '';
  // By its character or its place: layouts differ in both.
  if (shiftKey && (key === '?' || code === 'Slash')) return 'Command+?';
  // Physical keys: on many keyboards the brackets are typed with other keys or not at all.
  const bracket = BRACKETS.get(code);
  if (bracket && (metaKey || !shiftKey)) return `Command+${shift}${bracket}`;
  if (code === 'KeyD' && !shiftKey) return 'Command+D';
  if (key.toLowerCase() === 'enter') return `Command+${shift}Enter`;
  return /^[a-z\d]$/i.test(key) ? `Command+${shift}${key.toUpperCase()}` : '';
}

export function isShortcut(press: KeyPress, { keys }: Shortcut): boolean {
  return keysOf(press) === keys;
}

/** The command of a key press, in the page and in the desktop app alike; null for text. */
export function shortcutActionFromKey(press: KeyPress): ShortcutAction | null {
  const keys = keysOf(press);
  const digit = /^Command\+([1-8])$/.exec(keys)?.[1];
  if (digit) return { command: 'switch-tab-at-index', index: Number(digit) - 1 };
  const shortcuts: readonly Shortcut[] = Object.values(SHORTCUTS);
  return shortcuts.find((shortcut) => shortcut.keys === keys)?.action ?? null;
}
