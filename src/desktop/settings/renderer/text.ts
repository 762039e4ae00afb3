import { createTranslator, type LanguageTag, localizeDocument } from '../../../../public/i18n.js';
import { SETTINGS_MESSAGES } from './messages.js';

/** The page's texts in the language that is shown now. */
export let text = createTranslator(SETTINGS_MESSAGES);

/** Writes all texts of the markup; answers whether the language is another one than before. */
export function showLanguage(language: LanguageTag): boolean {
  const { locale: previous } = text;
  text = createTranslator(SETTINGS_MESSAGES, language);
  document.title = text('documentTitle');
  localizeDocument(document, text);
  return text.locale !== previous;
}
