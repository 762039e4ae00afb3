import { elements, modeButtons } from './core/elements.js';
import { moveActiveDocumentTabHistory } from './document/requests.js';
import { setMode } from './document/view-mode.js';
import {
  closeAppDialog,
  handleAppDialogBackdropClick,
  handleAppDialogKeydown,
} from './frame/dialog.js';
import {
  handleWorktreeSelection,
  positionWorktreeSwitcherMenu,
  refreshWorktreesOnWindowFocus,
  toggleWorktreeSwitcher,
} from './repository/worktrees.js';
import {
  flushWorkbenchSessionPreference,
  replaceCurrentDocumentUrl,
  scheduleWorkbenchSessionPersist,
} from './tabs/session.js';
import { handleDocumentTabsWheel } from './tabs/tab-strip.js';

/** A click whose work goes on after it; what fails there has told the user already. */
function onClick(target: HTMLElement, action: () => Promise<unknown>): void {
  target.addEventListener('click', () => {
    action().catch(() => undefined);
  });
}

/** All listeners of the page's fixed elements, installed once and kept for its life. */
export function wireEvents(): void {
  // Toolbar and tabs
  onClick(elements.historyBack, () => moveActiveDocumentTabHistory(-1));
  onClick(elements.historyForward, () => moveActiveDocumentTabHistory(1));
  elements.documentTabs.addEventListener('wheel', handleDocumentTabsWheel, { passive: false });
  for (const button of modeButtons) {
    button.addEventListener('click', () => setMode(button.dataset['mode'] ?? ''));
  }

  // Sidebar
  elements.fileTree.addEventListener('scroll', scheduleWorkbenchSessionPersist);
  onClick(elements.worktreeSwitcherToggle, toggleWorktreeSwitcher);
  elements.worktreeSwitcherMenu.addEventListener('click', handleWorktreeSelection);

  // Dialog
  elements.appDialog.addEventListener('click', handleAppDialogBackdropClick);
  elements.appDialog.addEventListener('keydown', handleAppDialogKeydown);
  elements.appDialogClose.addEventListener('click', () => closeAppDialog(false));
  elements.appDialogCancel.addEventListener('click', () => closeAppDialog(false));
  elements.appDialogConfirm.addEventListener('click', () => closeAppDialog(true));

  // Window
  window.addEventListener('focus', refreshWorktreesOnWindowFocus);
  window.addEventListener('resize', positionWorktreeSwitcherMenu);
  window.addEventListener('pagehide', flushWorkbenchSessionPreference);
}

/** The browser's own back and forward never change the document: its tab has a history of its own. */
export function guardPageHistory(): void {
  window.addEventListener('popstate', (event) => {
    event.preventDefault();
    replaceCurrentDocumentUrl();
  });
}
