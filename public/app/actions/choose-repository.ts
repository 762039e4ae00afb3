import type { RepositoryPanelAction } from '../../../src/types/shortcut-action.js';
import {
  normalizeRepositoryPanelItems,
  repositoryPanelActionUrl,
  repositoryPanelItemForShortcut,
  type RepositoryPanelPayload,
  type VisibleRepositoryPanelItem,
} from '../../repository-panel.js';
import { openDesktopAction } from '../core/desktop-action.js';
import { closeAppDialog } from '../core/dialog.js';
import { closeFileActionMenu } from '../core/menu.js';
import { t } from '../core/start-values.js';
import { showCopyToast } from '../core/toast.js';
import { hideUiTooltip } from '../core/tooltips.js';
import { closeGitSyncPanel } from '../git/failure-panel.js';
import {
  closeRepositoryPanel,
  openPanel,
  visiblePanelItems,
} from '../repository/repository-panel.js';
import { closeWorktreeSwitcher } from '../repository/worktrees.js';
import { setAgentContextPopoverOpen } from '../sidebar/agent-context.js';
import { hideFrontmatterFilterPopover } from '../sidebar/frontmatter-filters.js';

/** The desktop app answers by sending the list. */
export function askForRepositoryPanel(): void {
  openDesktopAction(repositoryPanelActionUrl('show'));
}

/** Shows the list that the desktop app has sent, in place of all that is open over the page. */
export function showRepositoryPanel({ repositories, notice }: RepositoryPanelPayload): void {
  hideUiTooltip();
  closeWorktreeSwitcher();
  hideFrontmatterFilterPopover();
  setAgentContextPopoverOpen(false);
  closeFileActionMenu();
  closeAppDialog(false);
  closeGitSyncPanel();
  openPanel(normalizeRepositoryPanelItems(repositories));
  if (notice?.kind === 'removed' && notice.repository) {
    showCopyToast(t('toast.repositoryRemoved', { repository: notice.repository }));
  }
}

/** The app has this page save what was typed before it opens the other repository. */
export function activateRepositoryPanelItem(item: VisibleRepositoryPanelItem | undefined): void {
  if (!item) return;
  closeRepositoryPanel({ notifyDesktop: item.current, restoreFocus: item.current });
  if (!item.current) openDesktopAction(repositoryPanelActionUrl('switch', item.id));
}

export function openAnotherRepositoryFromPanel(): void {
  closeRepositoryPanel({ notifyDesktop: false });
  openDesktopAction(repositoryPanelActionUrl('open'));
}

export function runPanelShortcut(action: RepositoryPanelAction): void {
  switch (action.command) {
    case 'repository-panel-open-another':
      openAnotherRepositoryFromPanel();
      break;
    case 'repository-panel-switch-shortcut':
      activateRepositoryPanelItem(
        repositoryPanelItemForShortcut(visiblePanelItems(), action.shortcut) ?? undefined,
      );
      break;
  }
}
