import { type LanguageTag, type Locale, resolveLocalePreference } from '../../../public/i18n.js';
import { isRecord } from '../../../public/json-value.js';
import type { Shell } from '../shell/types.js';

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

/** Pages cannot ask the system for its languages, so they are told the result. */
export function desktopPreferencesForRenderer(
  preferences: unknown,
  options?: LanguageOptions,
): { readonly resolvedLanguage: Locale; readonly [key: string]: unknown } {
  const resolvedLanguage = resolveDesktopLanguage(preferences, options);
  return { ...(isRecord(preferences) && preferences), resolvedLanguage };
}
