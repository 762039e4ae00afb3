import { isRecord } from '../../settings-preferences.js';
import { applyDesktopPreferences } from '../actions/change-appearance.js';

export function handleDesktopPreferencesEvent(event: Event): void {
  const preferences: unknown = event instanceof CustomEvent ? event.detail : null;
  if (!isRecord(preferences)) return;
  event.preventDefault();
  applyDesktopPreferences(preferences);
}
