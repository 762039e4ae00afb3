import type { UpdateStatus } from '../../../src/types/update-status.js';
import { sidebarUpdateView } from '../../update-ui.js';
import { openDesktopAction } from '../core/desktop-action.js';
import { elements } from '../core/elements.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';

/** Shows in the sidebar what becomes of an update of the desktop app. */
export function renderSidebarUpdateStatus(status: UpdateStatus): void {
  const view = sidebarUpdateView(status, state.locale);
  elements.desktopUpdatePanel.hidden = view.hidden;
  if (view.hidden) return;
  elements.desktopUpdateTitle.textContent = view.title;
  elements.desktopUpdateDetail.textContent = view.detail;
  const { desktopUpdateAction: action } = elements;
  action.textContent = view.actionLabel;
  action.hidden = view.actionLabel === '';
  action.disabled = view.actionDisabled;
}

/** What the user should hear of a check; downloads only show in the panel. */
export function desktopUpdateStatusMessage({ state: updateState, message }: UpdateStatus): string {
  const isTold = updateState === 'checking' || updateState === 'current' || updateState === 'error';
  return isTold ? message?.trim() || t(`update.${updateState}`) : '';
}

export function requestDesktopUpdateInstall(): void {
  openDesktopAction('corvane://install-update');
}
