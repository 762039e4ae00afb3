// Events by which the desktop app speaks to the page. Preventing their default says "handled".
import type { UpdateStatus } from '../../../src/types/update-status.js';
import { isRecord } from '../../settings-preferences.js';
import { applyDesktopPreferences } from '../actions/change-appearance.js';
import { showCopyToast } from '../core/toast.js';
import { desktopUpdateStatusMessage, renderSidebarUpdateStatus } from '../frame/update-panel.js';
import { runAppShortcut } from './commands.js';

/** Whether an event carries a record; the desktop app makes them of the page's own types. */
function takeOver(event: Event): event is CustomEvent {
  const isComplete = event instanceof CustomEvent && isRecord(event.detail);
  if (isComplete) event.preventDefault();
  return isComplete;
}

export function handleDesktopPreferencesEvent(event: Event): void {
  if (takeOver(event)) applyDesktopPreferences(event.detail);
}

export function handleDesktopShortcutEvent(event: Event): void {
  if (takeOver(event)) runAppShortcut(event.detail);
}

export function handleDesktopUpdateStatusEvent(event: Event): void {
  if (!takeOver(event)) return;
  const status: UpdateStatus = event.detail;
  renderSidebarUpdateStatus(status);
  const message = desktopUpdateStatusMessage(status);
  if (message) showCopyToast(message);
}
