import type { KeyPress } from '../src/types/keyboard.js';
import { type LanguageTag, createTranslator } from './i18n.js';
import { WORKBENCH_MESSAGES } from './workbench-locales.js';

/** What the shortcuts listing shows. The handlers of the page and of the desktop shell decide. */
const SHORTCUT_GROUPS = Object.freeze([
  {
    titleKey: 'shortcuts.repository',
    shortcuts: [
      ['Command+O', 'shortcut.openRepository'],
      ['Command+1..9', 'shortcut.switchVisibleRepository'],
      ['Command+0', 'shortcut.openAnotherRepository'],
      ['Command+Option+1..9', 'shortcut.switchRepositoryNumber'],
      ['Command+Option+Left', 'shortcut.previousRepository'],
      ['Command+Option+Right', 'shortcut.nextRepository'],
    ],
  },
  {
    titleKey: 'shortcuts.documents',
    shortcuts: [
      ['Command+1..8', 'shortcut.switchTabNumber'],
      ['Command+9', 'shortcut.switchLastTab'],
      ['Command+Shift+[', 'shortcut.previousTab'],
      ['Command+Shift+]', 'shortcut.nextTab'],
      ['Ctrl+Shift+Tab', 'shortcut.previousTabWindows'],
      ['Ctrl+Tab', 'shortcut.nextTabWindows'],
      ['Command+W', 'shortcut.closeTab'],
      ['Command+F', 'shortcut.findDocument'],
      ['Command+D', 'shortcut.toggleFavorite'],
      ['Command+Shift+C', 'shortcut.copyDocumentPath'],
      ['Command+Shift+L', 'shortcut.copyShareLink'],
      ['Command+Shift+G', 'shortcut.openGitHub'],
      ['Command+Shift+O', 'shortcut.openSource'],
      ['Command+Shift+R', 'shortcut.revealFile'],
      ['Command+Click', 'shortcut.activeTab'],
      ['Command+Enter', 'shortcut.activeTab'],
    ],
  },
  {
    titleKey: 'shortcuts.viewModes',
    shortcuts: [
      ['Command+P', 'shortcut.preview'],
      ['Command+S', 'shortcut.source'],
      ['Command+L', 'shortcut.live'],
    ],
  },
  {
    titleKey: 'shortcuts.navigation',
    shortcuts: [
      ['Command+B', 'shortcut.toggleSidebar'],
      ['Option+1', 'shortcut.showAllView'],
      ['Option+2', 'shortcut.showFavoritesView'],
      ['Option+3', 'shortcut.showSyncView'],
      ['Command+Shift+B', 'shortcut.toggleOutline'],
      ['Command+[', 'shortcut.back'],
      ['Command+]', 'shortcut.forward'],
      ['Command+K', 'shortcut.focusSearch'],
      ['Command+Shift+E', 'shortcut.focusTree'],
      ['Escape', 'shortcut.focusTreeFromSearch'],
      ['ArrowUp/Down', 'shortcut.moveTree'],
      ['ArrowLeft/Right', 'shortcut.toggleFolder'],
      ['Enter', 'shortcut.openSelected'],
    ],
  },
  {
    titleKey: 'shortcuts.help',
    shortcuts: [
      ['Command+,', 'shortcut.openSettings'],
      ['Command+?', 'shortcut.openShortcuts'],
    ],
  },
] as const);

export interface ShortcutEntry {
  readonly keys: string;
  readonly action: string;
}

export interface ShortcutGroup {
  readonly title: string;
  readonly shortcuts: readonly ShortcutEntry[];
}

export function getKeyboardShortcutGroups(locale: LanguageTag = 'en'): ShortcutGroup[] {
  const translate = createTranslator(WORKBENCH_MESSAGES, locale);
  return SHORTCUT_GROUPS.map(({ titleKey, shortcuts }) => ({
    title: translate(titleKey),
    shortcuts: shortcuts.map(([keys, actionKey]) => ({ keys, action: translate(actionKey) })),
  }));
}

export const KEYBOARD_SHORTCUT_GROUPS: readonly ShortcutGroup[] = getKeyboardShortcutGroups();

export function keyboardShortcutsPlainText(locale: LanguageTag = 'en'): string {
  const translate = createTranslator(WORKBENCH_MESSAGES, locale);
  const groups = getKeyboardShortcutGroups(locale).map(({ title, shortcuts }) => {
    const rows = shortcuts.map(({ keys, action }) => `${keys.padEnd(18)}  ${action}`);
    return [title, ...rows].join('\n');
  });
  return [translate('shortcuts.title'), ...groups, translate('help.shortcutsNote')].join('\n\n');
}

/** Command or Ctrl with "?", also where the layout types another character there. */
export function isKeyboardShortcutsHelpShortcut(event: KeyPress): boolean {
  return (
    !event.isComposing &&
    Boolean(event.metaKey || event.ctrlKey) &&
    Boolean(event.shiftKey) &&
    !event.altKey &&
    (event.key === '?' || event.code === 'Slash')
  );
}
