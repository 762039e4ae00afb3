import { BUILD_INFO } from '../../build-info.js';
import { state } from '../state.js';
import { localizedAboutPanelCopyright } from '../texts/translators.js';
import { APP_NAME } from '../texts/current-text.js';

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
