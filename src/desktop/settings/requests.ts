// What the settings page may ask for. Whatever is not named here never gets past it.
import { isRecord } from '../../../public/json-value.js';
import {
  DEFAULT_USER_PREFERENCES,
  normalizeUserPreferences,
  preferencePatch,
} from '../../../public/settings-preferences.js';
import type { UserPreferences } from '../../types/preferences.js';
import { normalizeExternalUrl } from './external-url.js';

export const SETTINGS_CENTER_DEFAULT_PREFERENCES = DEFAULT_USER_PREFERENCES;

type SettingsAction =
  | { readonly type: 'close' }
  | { readonly type: 'check-for-updates' }
  | { readonly type: 'open-external'; readonly url: string };

/** Takes preferences as they are, or a record that holds them. */
export function normalizeSettingsPreferences(value: unknown): UserPreferences {
  const inner = isRecord(value) ? value['preferences'] : null;
  return normalizeUserPreferences(isRecord(inner) ? inner : value);
}

export function normalizeSettingsPreferencePatch(value: unknown): Partial<UserPreferences> {
  const patches = Object.entries(isRecord(value) ? value : {}).map((entry) =>
    preferencePatch(...entry),
  );
  return Object.assign({}, ...patches);
}

/** Null for anything that the page has no business to ask. */
export function normalizeSettingsAction(value: unknown): SettingsAction | null {
  const { type, url } = isRecord(value) ? value : { type: value, url: null };
  if (type === 'close' || type === 'check-for-updates') return { type };
  const address = type === 'open-external' ? normalizeExternalUrl(url) : '';
  return address ? { type: 'open-external', url: address } : null;
}
