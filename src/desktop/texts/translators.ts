import { createTranslator, type Translator } from '../../../public/i18n.js';
import { aboutPanelCopyright } from '../../build-labels.js';
import type { BuildInfo } from '../../types/build-info.js';
import type { WindowsShortcut } from '../shell/types.js';
import { DESKTOP_MESSAGES } from './desktop-messages.js';
import { type LanguageOptions, resolveDesktopLanguage } from './language.js';
import { MAIN_MESSAGES } from './main-messages.js';
import {
  repositorySelectionErrorMessage,
  startupRepositoryErrorMessage,
} from './repository-errors.js';

/** Why the home page is shown instead of a repository. */
export interface HomeErrorState {
  /** The user chose a folder, or the app knew the repository already. */
  readonly kind: 'repository-selection' | 'startup-repository';
  readonly path: string;
  readonly error: unknown;
}

const APPLICATION_MESSAGES = Object.freeze({
  en: Object.freeze({ ...DESKTOP_MESSAGES.en, ...MAIN_MESSAGES.en }),
  'zh-CN': Object.freeze({ ...DESKTOP_MESSAGES['zh-CN'], ...MAIN_MESSAGES['zh-CN'] }),
});

export type ApplicationMessageKey = keyof typeof APPLICATION_MESSAGES.en;

export function createApplicationTranslator(
  preferences?: unknown,
  options?: LanguageOptions,
): Translator<ApplicationMessageKey> {
  return createTranslator(APPLICATION_MESSAGES, resolveDesktopLanguage(preferences, options));
}

export function localizedAboutPanelCopyright(
  buildInfo: BuildInfo,
  preferences?: unknown,
  options?: LanguageOptions,
): string {
  return aboutPanelCopyright(buildInfo, { language: resolveDesktopLanguage(preferences, options) });
}

export function windowsStartMenuShortcutOptions(
  executable: string,
  preferences?: unknown,
  options?: LanguageOptions,
): WindowsShortcut {
  const translate = createApplicationTranslator(preferences, options);
  return {
    target: executable,
    description: translate('windows.startMenuShortcutDescription'),
    icon: executable,
    iconIndex: 0,
  };
}

/** Empty without an error. */
export function localizeDesktopHomeError(
  state: HomeErrorState | null,
  preferences?: unknown,
  options?: LanguageOptions,
): string {
  if (!state) return '';
  const language = resolveDesktopLanguage(preferences, options);
  switch (state.kind) {
    case 'repository-selection':
      return repositorySelectionErrorMessage(state.path, state.error, { language });
    case 'startup-repository':
      return startupRepositoryErrorMessage(state.path, state.error, { language });
  }
}
