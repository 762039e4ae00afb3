import type { ColorScheme, UserPreferences } from '../../../../src/types/preferences.js';
import { effectiveColorScheme } from '../../../settings-preferences.js';
import type { Shortcut } from '../../../shortcut-commands.js';
import {
  type DesktopPreferences,
  type StartValues,
  systemColorSchemeQuery,
} from '../start-values.js';

export interface AppDialogResult {
  readonly confirmed: boolean;
  readonly value: string;
  /** By field id. */
  readonly values: Readonly<Record<string, string>>;
}

export interface ActiveDialog {
  readonly resolve: (result: AppDialogResult) => void;
  /** It answers somebody's last press; any other one closes by its own buttons only. */
  readonly isExpected: boolean;
  readonly staysWhenConfirmed: boolean;
  readonly message: string;
  readonly refusalOf: ((values: AppDialogResult['values']) => Promise<string>) | undefined;
}

export type MenuItemId =
  | 'close-tab'
  | 'close-others'
  | 'close-right'
  | 'close-all'
  | 'copy-share'
  | 'toggle-favorite'
  | 'reveal-tree'
  | 'new-document'
  | 'new-folder'
  | 'rename-file'
  | 'delete-path'
  | 'open-new-tab'
  | 'reveal-finder'
  | 'copy-path'
  | 'open-github'
  | 'open-system'
  | 'remove-repository';

export interface MenuItem {
  readonly id: MenuItemId;
  readonly label: string;
  /** While the menu is open, a command means the item that shows its key. */
  readonly shortcuts?: readonly Shortcut[];
  readonly disabled?: boolean;
  /** Only for an item that is on or off. */
  readonly checked?: boolean;
  readonly run: () => unknown;
}

/** Null stands for a line between items. */
export type MenuEntry = MenuItem | null;

interface OpenMenu {
  readonly items: readonly MenuItem[];
  readonly opener: HTMLElement | undefined;
}

export interface FrameState {
  openMenu: OpenMenu | null;
  colorMode: UserPreferences['colorMode'];
  /** The colours in effect, after the system had its say. */
  theme: ColorScheme;
  documentFont: UserPreferences['documentFont'];
  documentFontSize: number;
  fileTreeMode: UserPreferences['fileTreeMode'];
  showDocumentTitles: boolean;
  gitRemoteCheckIntervalMinutes: number;
  sidebarCollapsed: boolean;
  documentOutlineCollapsed: boolean;
  activeDialog: ActiveDialog | null;
  /** As the desktop shell last stored them; only kept in memory without one. */
  desktopPreferences: DesktopPreferences;
  readonly desktopPreferencesAvailable: boolean;
}

export function frameState({ userPreferences, desktopPreferences }: StartValues): FrameState {
  const { language: _language, ...appearance } = userPreferences;
  return {
    ...appearance,
    theme: effectiveColorScheme(userPreferences.colorMode, {
      systemDark: systemColorSchemeQuery?.matches ?? false,
    }),
    sidebarCollapsed: false,
    documentOutlineCollapsed: false,
    openMenu: null,
    activeDialog: null,
    desktopPreferences: desktopPreferences ?? {},
    desktopPreferencesAvailable: desktopPreferences !== null,
  };
}
