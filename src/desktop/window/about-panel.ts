import { BUILD_INFO } from '../../build-info.js';
import { aboutPanelCopyright } from '../../build-labels.js';
import type { BuildInfo } from '../../types/build-info.js';
import { state } from '../state.js';
import { APP_NAME } from '../texts/current-text.js';
import { type LanguageOptions, resolveDesktopLanguage } from '../texts/language.js';

export function localizedAboutPanelCopyright(
  buildInfo: BuildInfo,
  preferences?: unknown,
  options?: LanguageOptions,
): string {
  return aboutPanelCopyright(buildInfo, { language: resolveDesktopLanguage(preferences, options) });
}

/** Again after each change of language. */
export function installAboutPanelOptions(): void {
  const { shell, desktopRepositoryState } = state;
  shell.setAboutPanel?.({
    applicationName: APP_NAME,
    applicationVersion: BUILD_INFO.version,
    version: '',
    copyright: localizedAboutPanelCopyright(BUILD_INFO, desktopRepositoryState.preferences, {
      app: shell,
    }),
  });
}
