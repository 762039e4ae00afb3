import { isRecord, trimmedText } from '../../../../public/json-value.js';
import {
  DEFAULT_USER_PREFERENCES,
  normalizeUserPreferences,
} from '../../../../public/settings-preferences.js';
import type { UserPreferences } from '../../../types/preferences.js';
import { showPreferences } from './controls.js';
import { hideError, showPage } from './error-box.js';
import { showHelp } from './help.js';
import { showSection } from './sections.js';
import { showShortcuts } from './shortcuts.js';
import { showStatus } from './status.js';
import { showLanguage } from './text.js';
import { forgetUpdateCheck } from './update-check.js';

/** As the shell last told them. */
let storedPreferences = DEFAULT_USER_PREFERENCES;

/** Choices that are not saved yet, the oldest first. They hold over everything that the shell tells. */
export const unsavedChoices: Partial<UserPreferences>[] = [];

export function currentPreferences(): UserPreferences {
  return Object.assign({}, storedPreferences, ...unsavedChoices);
}

export function takeStoredPreferences(value: unknown): void {
  storedPreferences = normalizeUserPreferences(value);
}

export function changeLanguage(language: string): void {
  if (showLanguage(language)) forgetUpdateCheck();
}

/** Shows everything anew. */
export function applyModel(value: unknown): void {
  const model = isRecord(value) ? value : {};
  try {
    changeLanguage(trimmedText(model['resolvedLanguage']));
    takeStoredPreferences(model['preferences']);
    showPreferences(currentPreferences());
    showHelp(model['helpSections']);
    showShortcuts(model['shortcutGroups']);
    showStatus(model['status']);
    hideError();
  } finally {
    showPage();
  }
}

/** What the shell pushes: any of a model, a status and the section to show. */
export function applyUpdate(update: unknown): void {
  const { model, status, section } = isRecord(update) ? update : {};
  if (model !== undefined) applyModel(model);
  if (status !== undefined) showStatus(status);
  if (section !== undefined) showSection(section);
}
