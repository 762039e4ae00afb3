import { getCorvaneHelpSections, getFileTypeHelpRows } from '../../../public/help-content.js';
import type { Locale } from '../../../public/i18n.js';
import { getKeyboardShortcutGroups } from '../../../public/keyboard-shortcuts.js';
import { saveDesktopPreferenceValues } from '../configuration/renderer-storage.js';
import type { ShellWindow } from '../shell/types.js';
import { state } from '../state.js';
import { createDesktopTranslatorForLanguage } from '../texts/translators.js';
import { createSettingsCenterController, type SettingsHelpSection } from './settings-center.js';
import { settingsCenterStatus } from './settings-status.js';

/** The workbench's own articles, and one about the files that it can show. */
export function settingsCenterHelpSections(language: Locale): readonly SettingsHelpSection[] {
  const translate = createDesktopTranslatorForLanguage(language);
  const fileTypes: SettingsHelpSection = {
    id: 'file-types',
    title: translate('settings.fileTypes.title'),
    body: [translate('settings.fileTypes.body')],
    fileTypes: getFileTypeHelpRows(language),
  };
  return [...getCorvaneHelpSections(language), fileTypes];
}

/** Every main window has settings of its own, and ends them with itself. */
export function installSettingsCenterController(mainWindow: ShellWindow): void {
  state.settingsCenter?.destroy();
  const center = createSettingsCenterController({
    shell: state.shell,
    mainWindow,
    getPreferences: () => state.desktopRepositoryState.preferences,
    savePreferences: saveDesktopPreferenceValues,
    getStatus: settingsCenterStatus,
    getContent: (language) => ({
      helpSections: settingsCenterHelpSections(language),
      shortcutGroups: getKeyboardShortcutGroups(language),
    }),
    checkForUpdates: async () => {
      await state.updateCheckScheduler?.checkManually();
      return state.desktopUpdateStatus;
    },
  });
  state.settingsCenter = center;
  mainWindow.on('resize', center.resize);
}
