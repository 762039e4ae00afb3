// What keys mean to the app, before page and menu see them. Null leaves a key to them.
import { isKeyboardShortcutsHelpShortcut } from '../../../public/keyboard-shortcuts.js';
import { shortcutActionFromKey, typesWithOption } from '../../../public/shortcut-commands.js';
import type { KeyPress } from '../../types/keyboard.js';
import type { ShortcutAction } from '../../types/shortcut-action.js';
import type { KeyInput } from '../shell/types.js';

/** What the app does with its window. */
export type DesktopShellAction =
  | { readonly command: 'close-settings' | 'minimize-window' | 'toggle-full-screen' }
  | { readonly command: 'show-settings'; readonly section: 'general' | 'shortcuts' };

/** Which of the open repositories is to be shown. */
export type DesktopRepositoryAction =
  | { readonly command: 'show-repository-panel' | 'previous-repository' | 'next-repository' }
  | { readonly command: 'switch-repository-at-index'; readonly index: number };

interface PanelState {
  readonly isPanelOpen: boolean;
}

interface WindowState extends PanelState {
  readonly isSettingsVisible: boolean;
  readonly isMac: boolean;
}

function keyPress({ key, code, meta, control, shift, alt }: KeyInput): KeyPress {
  return { key, code, metaKey: meta, ctrlKey: control, shiftKey: shift, altKey: alt };
}

export function desktopShellShortcutFromInput(
  input: KeyInput,
  { isPanelOpen, isSettingsVisible, isMac }: WindowState,
): DesktopShellAction | null {
  const { type, code, meta, control, shift, alt } = input;
  const key = input.key.toLowerCase();
  if (type !== 'keyDown' || isPanelOpen || alt) return null;
  if (isKeyboardShortcutsHelpShortcut(keyPress(input))) {
    return { command: 'show-settings', section: 'shortcuts' };
  }
  if (shift) return null;
  if (key === 'escape') return isSettingsVisible ? { command: 'close-settings' } : null;
  if ((meta || control) && (key === ',' || code === 'Comma')) {
    return { command: 'show-settings', section: 'general' };
  }
  if (!isMac || !meta) return null;
  if (control) return key === 'f' ? { command: 'toggle-full-screen' } : null;
  return key === 'm' ? { command: 'minimize-window' } : null;
}

export function desktopRepositoryShortcutFromInput(
  { type, key, code, meta, control, shift, alt }: KeyInput,
  { isPanelOpen }: PanelState,
): DesktopRepositoryAction | null {
  if (type !== 'keyDown' || !(meta || control) || shift) return null;
  if (!alt) return code === 'KeyO' ? { command: 'show-repository-panel' } : null;
  if (isPanelOpen) return null;
  if (code === 'ArrowLeft') return { command: 'previous-repository' };
  if (code === 'ArrowRight') return { command: 'next-repository' };
  const digit = /^Digit([1-9])$/.exec(code)?.[1];
  // Control with Alt is AltGr on Windows, by which German keyboards type their brackets.
  const typesText = !meta && /^[!-~]$/.test(key) && key !== digit;
  if (!digit || typesText) return null;
  return { command: 'switch-repository-at-index', index: Number(digit) - 1 };
}

/** The page's own commands: it maps the keys that reach it in the same way. */
export function desktopShortcutActionFromInput(input: KeyInput): ShortcutAction | null {
  const press = keyPress(input);
  // Only the page knows whether somebody writes.
  if (input.type !== 'keyDown' || typesWithOption(press)) return null;
  return shortcutActionFromKey(press);
}
