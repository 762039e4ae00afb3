import type { Locale } from '../../public/i18n.js';
import type { UpdateStatus } from '../types/update-status.js';
import { createDesktopTranslatorForLanguage } from './localization.js';
import { desktopLanguage } from './text.js';

/** What the user is told of an update; empty while there is nothing to tell. */
export function desktopUpdateStatusMessage(
  { state, message }: UpdateStatus,
  language: Locale = desktopLanguage(),
): string {
  if (message.trim() || state === 'idle') return message.trim();
  return createDesktopTranslatorForLanguage(language)(`updates.${state}`);
}
