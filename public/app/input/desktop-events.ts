// Events by which the desktop app speaks to the page. Preventing their default says "handled".
import type { RepositoryPanelAction, ShortcutAction } from '../../../src/types/shortcut-action.js';
import type { UpdateStatus } from '../../../src/types/update-status.js';
import { isRecord } from '../../json-value.js';
import { applyDesktopPreferences } from '../actions/change-appearance.js';
import { runPanelShortcut, showRepositoryPanel } from '../actions/choose-repository.js';
import { elements } from '../core/elements.js';
import { isPageCovered } from '../core/page-cover.js';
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

export function handleDesktopRepositoriesEvent(event: Event): void {
  if (takeOver(event)) showRepositoryPanel(event.detail);
}

/** While a dialog or the panel of repositories is open, nothing behind it hears of keys. */
export function handleDesktopShortcutEvent(event: Event): void {
  if (!takeOver(event)) return;
  const action: ShortcutAction | RepositoryPanelAction = event.detail;
  const isForPanel =
    action.command === 'repository-panel-open-another' ||
    action.command === 'repository-panel-switch-shortcut';
  if (isForPanel && !elements.repositoryPanel.hidden) runPanelShortcut(action);
  if (!isForPanel && !isPageCovered()) runAppShortcut(action);
}

export function handleDesktopUpdateStatusEvent(event: Event): void {
  if (!takeOver(event)) return;
  const status: UpdateStatus = event.detail;
  renderSidebarUpdateStatus(status);
  const message = status.repeated ? '' : desktopUpdateStatusMessage(status);
  if (message) showCopyToast(message);
}
