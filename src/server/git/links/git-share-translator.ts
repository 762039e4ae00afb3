import type { LanguageTag, Locale, MessageCatalog } from '../../../../public/i18n.js';
import { fillServerMessage, type ServerMessageValues } from '../../server-messages.js';

export interface ShareTranslator<Key extends string> {
  (key: Key, values?: ServerMessageValues): string;
  readonly locale: Locale;
}

/**
 * For texts around shared links: every tag that begins with "zh" is Chinese, and a placeholder
 * without a value is empty.
 */
export function createShareTranslator<Key extends string>(
  messages: MessageCatalog<Key>,
  language: LanguageTag,
): ShareTranslator<Key> {
  const locale: Locale = (language ?? '').toLowerCase().startsWith('zh') ? 'zh-CN' : 'en';
  const translate = (key: Key, values?: ServerMessageValues) =>
    fillServerMessage(messages[locale][key], values);
  return Object.assign(translate, { locale });
}
