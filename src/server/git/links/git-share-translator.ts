import {
  createTranslator,
  type LanguageTag,
  type Locale,
  type MessageCatalog,
} from '../../../../public/i18n.js';

export interface ShareTranslator {
  (key: string, values?: Readonly<Record<string, string>>): string;
  readonly locale: Locale;
}

/**
 * For texts around shared links: every tag that begins with "zh" is Chinese, and a placeholder
 * without a value is empty.
 */
export function createShareTranslator(
  messages: MessageCatalog,
  language: LanguageTag,
): ShareTranslator {
  const locale: Locale = (language ?? '').toLowerCase().startsWith('zh') ? 'zh-CN' : 'en';
  const template = createTranslator(messages, locale);
  const translate = (key: string, values: Readonly<Record<string, string>> = {}) =>
    template(key).replace(/\{([A-Za-z]+)\}/g, (_placeholder, name: string) =>
      Object.hasOwn(values, name) ? (values[name] ?? '') : '',
    );
  return Object.assign(translate, { locale });
}
