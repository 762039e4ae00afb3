import type { Locale, MessageValues } from '../../public/i18n.js';
import { resolveDesktopLanguage } from './localization.js';
import { createApplicationTranslator } from './main-localization.js';
import { state } from './state.js';

/** A text of the app in the language that is chosen now: never keep one for later. */
export function desktopText(key: string, values?: MessageValues): string {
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
