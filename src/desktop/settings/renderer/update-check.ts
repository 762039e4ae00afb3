import { isRecord, trimmedText } from '../../../../public/json-value.js';
import { elements } from './elements.js';
import { showError } from './error-box.js';
import type { SettingsMessageKey } from './messages.js';
import { shell } from './shell.js';
import { text } from './text.js';

let latestCheck = 0;

const RESULT_KEYS: Readonly<Record<string, SettingsMessageKey>> = {
  current: 'updateCurrent',
  available: 'updateAvailable',
  downloading: 'updateDownloading',
  error: 'updateError',
};

function resultText(answer: unknown): string {
  const result = isRecord(answer) ? answer['result'] : undefined;
  const { message, state } = isRecord(result) ? result : {};
  const key = RESULT_KEYS[trimmedText(state)] ?? 'updateStarted';
  return trimmedText(result) || trimmedText(message) || text(key);
}

/** A check that still runs would answer in the language before. */
export function forgetUpdateCheck(): void {
  latestCheck += 1;
  elements.updateResult.textContent = '';
  elements.checkForUpdates.disabled = false;
}

export async function checkForUpdates(): Promise<void> {
  latestCheck += 1;
  const check = latestCheck;
  const { checkForUpdates: button } = elements;
  const hadFocus = document.activeElement === button;
  button.disabled = true;
  elements.updateResult.textContent = text('checkingUpdates');
  try {
    const answer = await shell.checkForUpdates();
    if (check !== latestCheck) return;
    elements.updateResult.textContent = resultText(answer);
  } catch {
    if (check !== latestCheck) return;
    elements.updateResult.textContent = text('checkUpdatesFailedShort');
    showError('checkUpdatesFailed');
  }
  button.disabled = false;
  // A button loses it while it is disabled.
  if (hadFocus && document.activeElement === document.body) button.focus();
}
