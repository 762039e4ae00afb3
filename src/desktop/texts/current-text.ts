import type { Locale, MessageValues } from '../../../public/i18n.js';
import { appDisplayName, BUILD_INFO } from '../../build-info.js';
import { state } from '../state.js';
import { resolveDesktopLanguage } from './language.js';
import { type ApplicationMessageKey, createApplicationTranslator } from './translators.js';

/** The app's name as its user sees it; a development build has its own. */
export const APP_NAME = appDisplayName(BUILD_INFO);

/** A text of the app in the language that is chosen now: never keep one for later. */
export function desktopText(key: ApplicationMessageKey, values?: MessageValues): string {
  const { desktopRepositoryState, shell } = state;
  return createApplicationTranslator(desktopRepositoryState.preferences, { app: shell })(
    key,
    values,
  );
}

export function desktopLanguage(): Locale {
  const { desktopRepositoryState, shell } = state;
  return resolveDesktopLanguage(desktopRepositoryState.preferences, { app: shell });
}
