import {
  createTranslator,
  type LanguageTag,
  type Locale,
  resolveLocalePreference,
} from '../../../public/i18n.js';
import { isRecord } from '../../../public/settings-preferences.js';
import type { Shell } from '../shell/types.js';
import { DESKTOP_MESSAGES, type DesktopTranslator } from './desktop-messages.js';

/** Where the languages of the system come from when the user prefers those. */
export interface LanguageOptions {
  readonly app?: Pick<Shell, 'languages' | 'locale'>;
  /** In place of what the application shell says, also when there are none. */
  readonly systemLanguages?: readonly LanguageTag[];
}

export function preferredSystemLanguages({
  languages,
  locale,
}: Pick<Shell, 'languages' | 'locale'>): readonly string[] {
  const preferred = languages();
  return preferred.length > 0 ? preferred : [locale()].filter(Boolean);
}

/** The language for stored preferences; one that this version does not know is English. */
export function resolveDesktopLanguage(
  preferences: unknown = {},
  { app, systemLanguages }: LanguageOptions = {},
): Locale {
  const language = isRecord(preferences) ? preferences['language'] : undefined;
  return resolveLocalePreference(
    typeof language === 'string' ? language : undefined,
    systemLanguages ?? (app ? preferredSystemLanguages(app) : []),
  );
}

export function createDesktopTranslator(
  preferences?: unknown,
  options?: LanguageOptions,
): DesktopTranslator {
  return createDesktopTranslatorForLanguage(resolveDesktopLanguage(preferences, options));
}

export function createDesktopTranslatorForLanguage(language: LanguageTag): DesktopTranslator {
  return createTranslator(DESKTOP_MESSAGES, language);
}

/** Pages cannot ask the system for its languages, so they are told the result. */
export function desktopPreferencesForRenderer(
  preferences: unknown,
  options?: LanguageOptions,
): { readonly resolvedLanguage: Locale; readonly [key: string]: unknown } {
  const resolvedLanguage = resolveDesktopLanguage(preferences, options);
  return { ...(isRecord(preferences) && preferences), resolvedLanguage };
}

export function translatedFileCount(translate: DesktopTranslator, count: number): string {
  return count === 1
    ? translate('settings.fileCount.one')
    : translate('settings.fileCount.other', { count });
}
