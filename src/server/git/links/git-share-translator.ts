import {
  createTranslator,
  type LanguageTag,
  type Locale,
  type MessageCatalog,
} from '../../../../public/i18n.js';
import { fillServerMessage, type ServerMessageValues } from '../../server-messages.js';

export interface ShareTranslator {
  (key: string, values?: ServerMessageValues): string;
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
  const translate = (key: string, values?: ServerMessageValues) =>
    fillServerMessage(template(key), values);
  return Object.assign(translate, { locale });
}
