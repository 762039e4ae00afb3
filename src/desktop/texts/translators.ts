import { createTranslator, type LanguageTag, type Translator } from '../../../public/i18n.js';
import { DESKTOP_MESSAGES, type DesktopTranslator } from './desktop-messages.js';
import { type LanguageOptions, resolveDesktopLanguage } from './language.js';
import { MAIN_MESSAGES } from './main-messages.js';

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

export function createDesktopTranslator(
  preferences?: unknown,
  options?: LanguageOptions,
): DesktopTranslator {
  return createDesktopTranslatorForLanguage(resolveDesktopLanguage(preferences, options));
}

export function createDesktopTranslatorForLanguage(language: LanguageTag): DesktopTranslator {
  return createTranslator(DESKTOP_MESSAGES, language);
}

/** What is no number counts as 0. */
export function translatedFileCount(translate: DesktopTranslator, value: unknown): string {
  const count = Number(value) || 0;
  return count === 1
    ? translate('settings.fileCount.one')
    : translate('settings.fileCount.other', { count });
}
