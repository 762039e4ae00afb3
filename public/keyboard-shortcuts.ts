import type { KeyPress } from '../src/types/keyboard.js';
import { type LanguageTag, createTranslator } from './i18n.js';
import { isShortcut, SHORTCUTS } from './shortcut-commands.js';
import { WORKBENCH_MESSAGES, type WorkbenchMessageKey } from './workbench-locales.js';

/** The keys of a shortcut with its text. */
function row(name: keyof typeof SHORTCUTS): readonly [keys: string, text: WorkbenchMessageKey] {
  return [SHORTCUTS[name].keys, `shortcut.${name}`];
}

/** What the help lists. Keys that are written out here decide nothing. */
export const SHORTCUT_GROUPS = [
  {
    titleKey: 'shortcuts.repository',
    shortcuts: [
      row('openRepository'),
      ['Command+1..9', 'shortcut.switchVisibleRepository'],
      row('openAnotherRepository'),
      ['Command+Option+1..9', 'shortcut.switchRepositoryNumber'],
      ['Command+Option+Left', 'shortcut.previousRepository'],
      ['Command+Option+Right', 'shortcut.nextRepository'],
    ],
  },
  {
    titleKey: 'shortcuts.documents',
    shortcuts: [
      ['Command+1..8', 'shortcut.switchTabNumber'],
      row('switchLastTab'),
      row('previousTab'),
      row('nextTab'),
      row('previousTabWindows'),
      row('nextTabWindows'),
      row('closeTab'),
      row('findDocument'),
      row('toggleFavorite'),
      row('copyDocumentPath'),
      row('copyShareLink'),
      row('openGitHub'),
      row('openSource'),
      row('revealFile'),
      ['Command+Click', 'shortcut.activeTab'],
      row('activeTab'),
    ],
  },
  {
    titleKey: 'shortcuts.viewModes',
    shortcuts: [row('preview'), row('source'), row('live')],
  },
  {
    titleKey: 'shortcuts.navigation',
    shortcuts: [
      row('toggleSidebar'),
      row('showAllView'),
      row('showFavoritesView'),
      row('showSyncView'),
      row('toggleOutline'),
      row('back'),
      row('forward'),
      row('focusSearch'),
      row('focusTree'),
      ['Escape', 'shortcut.focusTreeFromSearch'],
      ['ArrowUp/Down', 'shortcut.moveTree'],
      ['ArrowLeft/Right', 'shortcut.toggleFolder'],
      ['Enter', 'shortcut.openSelected'],
    ],
  },
  {
    titleKey: 'shortcuts.help',
    shortcuts: [row('openSettings'), row('openShortcuts')],
  },
] as const;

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

export function isKeyboardShortcutsHelpShortcut(event: KeyPress): boolean {
  return isShortcut(event, SHORTCUTS.openShortcuts);
}
