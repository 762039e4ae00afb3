import { effectiveColorScheme, preferencePatch } from '../../../../public/settings-preferences.js';
import type { UserPreferences } from '../../../types/preferences.js';
import { elements } from './elements.js';

export const systemDark = matchMedia('(prefers-color-scheme: dark)');

export function showColors({ colorMode }: UserPreferences): void {
  const { dataset } = document.documentElement;
  dataset['theme'] = effectiveColorScheme(colorMode, { systemDark: systemDark.matches });
  dataset['colorMode'] = colorMode;
}

export function showFontSize(): void {
  elements.fontSizeValue.textContent = `${elements.fontSize.value} px`;
}

export function showPreferences(preferences: UserPreferences): void {
  for (const radio of document.querySelectorAll<HTMLInputElement>('input[type="radio"]')) {
    const [, value] = Object.entries(preferences).find(([key]) => key === radio.name) ?? [];
    radio.checked = radio.value === String(value);
  }
  elements.remoteCheckInterval.value = String(preferences.gitRemoteCheckIntervalMinutes);
  elements.fontSize.value = String(preferences.documentFontSize);
  showFontSize();
  showColors(preferences);
}

/** What the user has chosen with a control; null for one that sets no preference. */
export function patchOf(control: EventTarget | null): Partial<UserPreferences> | null {
  const isControl = control instanceof HTMLInputElement || control instanceof HTMLSelectElement;
  return isControl ? preferencePatch(control.name, control.value) : null;
}
