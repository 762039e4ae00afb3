import { trimmedText } from '../../../public/json-value.js';

export const SETTINGS_CENTER_SECTIONS = Object.freeze([
  'general',
  'appearance',
  'files',
  'help',
  'shortcuts',
  'status',
] as const);

export type SettingsSection = (typeof SETTINGS_CENTER_SECTIONS)[number];

export function normalizeSettingsSection(
  value: unknown,
  fallback: SettingsSection = 'general',
): SettingsSection {
  const name = trimmedText(value).toLowerCase();
  return SETTINGS_CENTER_SECTIONS.find((section) => section === name) ?? fallback;
}
