import { elements } from './elements.js';
import type { SettingsMessageKey } from './messages.js';
import { text } from './text.js';

/** Always in the page's own words: what went wrong inside tells its reader nothing. */
export function showError(key: SettingsMessageKey): void {
  elements.error.textContent = text(key);
  elements.error.hidden = false;
  showPage();
}

export function hideError(): void {
  elements.error.hidden = true;
  elements.error.textContent = '';
}

/** Until it is called nothing is to be seen: the page would show what is not so. */
export function showPage(): void {
  document.documentElement.dataset['settingsReady'] = 'true';
}
