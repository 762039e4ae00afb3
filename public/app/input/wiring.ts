import { toggleDocumentOutline, toggleSidebar } from '../actions/arrange-panes.js';
import { handleSystemColorSchemeChange, toggleWebTheme } from '../actions/change-appearance.js';
import { changeMode } from '../actions/change-mode.js';
import { toggleWorktreeSwitcher } from '../actions/choose-worktree.js';
import {
  addCurrentSelectionToAgentContext,
  clearAgentContextItems,
  copyAgentContext,
  handleAgentContextListClick,
} from '../actions/collect-lines.js';
import { toggleCurrentDocumentFavorite } from '../actions/favorites.js';
import {
  newDocumentLocationFromCurrent,
  promptNewDocument,
} from '../actions/files/create-entry.js';
import { goOnInNewPlace } from '../actions/files/follow-missing.js';
import { handleWatchVisibilityChange } from '../actions/follow-document.js';
import { handleBeforeUnload, handlePageHidden, handlePageHide } from '../actions/leave-page.js';
import {
  handleRemoteSyncWindowFocus,
  letRemoteMergeIn,
} from '../actions/publishing/automatic-merge.js';
import { mergeRemoteIntoWorkspaceManually } from '../actions/publishing/manual-merge.js';
import {
  handleRemoteSyncVisibilityChange,
  handleReturnOfNetwork,
} from '../actions/publishing/remote-check.js';
import { copyCurrentShareLink } from '../actions/publishing/share-link.js';
import { handlePrimaryGitSyncAction } from '../actions/publishing/sync.js';
import { refreshWorktreesOnWindowFocus } from '../actions/refresh-repository.js';
import { searchTree } from '../actions/search-tree.js';
import { copyCurrentLineReference } from '../actions/select-lines.js';
import {
  handleToolStatusActivity,
  handleToolStatusVisibilityChange,
} from '../actions/tool-restart.js';
import { bringBackShownFile } from '../actions/writing/bring-back-file.js';
import { compareVersions } from '../actions/writing/compare-versions.js';
import { noteKey } from '../actions/writing/save.js';
import { syncSourceScrollFromPreview } from '../actions/writing/scroll-sync.js';
import { replaceCurrentDocumentUrl } from '../core/current-document.js';
import {
  closeAppDialog,
  confirmAppDialog,
  handleAppDialogBackdropPress,
  handleAppDialogKeydown,
} from '../core/dialog.js';
import { elements, modeButtons } from '../core/elements.js';
import { leaveFocus } from '../core/kept-keys.js';
import {
  closeFileActionMenu,
  handleFileActionMenuClick,
  handleFileActionMenuKeydown,
} from '../core/menu.js';
import { keepTabInCover, noteTextKey } from '../core/page-cover.js';
import { notePointer } from '../core/pressed.js';
import { scheduleWorkbenchSessionPersist } from '../core/session.js';
import { systemColorSchemeQuery } from '../core/start-values.js';
import { toggleDeletedDocumentChanges } from '../document/change-marks.js';
import { copyAsOnPaper } from '../document/copied.js';
import { attachEarlyKeys } from '../document/early-keys.js';
import {
  closeDocumentSearch,
  moveDocumentSearch,
  searchDocument,
  stayWithReader,
} from '../document/find.js';
import { restWhileWriting } from '../document/gradual-layout.js';
import { moveLineNumbersWithTable } from '../document/gutter.js';
import { scheduleSelectionPopoverPosition } from '../document/line-selection.js';
import { leadLinksBack, leadLinksOutside } from '../document/links-outside.js';
import { handleLineNumberKeydown, stopAtFocusedNumber } from '../document/number-stop.js';
import { handleOutlineContentNavigationIntent } from '../document/outline.js';
import { prepareForPaper } from '../document/paper.js';
import { followReader } from '../document/place.js';
import { handlePreviewContentKeydown, handlePreviewScroll } from '../document/scroll.js';
import { rememberScrolledPart } from '../document/scrolled-parts.js';
import { connectSourceEditor } from '../editing/editor-host.js';
import { followLinesWithLiveToolbar, positionLiveToolbar } from '../editing/live-toolbar.js';
import { attachPaneResizing } from '../frame/layout.js';
import { requestDesktopUpdateInstall } from '../frame/update-panel.js';
import {
  closeGitSyncPanel,
  copyGitSyncAgentPrompt,
  handleGitSyncPanelBackdropPress,
  handleGitSyncPanelKeydown,
} from '../git/failure-panel.js';
import { positionWorktreeSwitcherMenu } from '../repository/worktrees.js';
import {
  handleAgentContextFocusIn,
  setAgentContextPopoverOpen,
  toggleAgentContextPopover,
} from '../sidebar/agent-context.js';
import { positionFrontmatterFilterPopover } from '../sidebar/filter-popover-place.js';
import {
  handleActiveFrontmatterFilterClick,
  handleFrontmatterFilterPopoverClick,
  toggleFrontmatterFilterPopover,
} from '../sidebar/frontmatter-filters.js';
import { rememberTreeFocus } from '../sidebar/tree-focus.js';
import { prepareTreeSearch } from '../sidebar/tree-search.js';
import { attachTabDrag } from '../tabs/tab-drag.js';
import { handleDocumentTabsWheel, revealActiveDocumentTab } from '../tabs/tab-strip.js';
import { handleAppShortcutKeydown } from './commands.js';
import { refuseControlClick } from './control-click.js';
import {
  handleDesktopPreferencesEvent,
  handleDesktopRepositoriesEvent,
  handleDesktopShortcutEvent,
  handleDesktopUpdateStatusEvent,
} from './desktop-events.js';
import {
  followRepositoryLink,
  handleDocumentClick,
  handleOutlineClick,
  handleTab,
  letReaderMoveOn,
  refuseFile,
} from './document-events.js';
import { endDoubleClick } from './double-clicks.js';
import { editorCallbacks } from './editor-events.js';
import { handleDocumentSearchKeydown } from './find-events.js';
import { wireLiveToolbars } from './live-toolbar-events.js';
import {
  handleDocumentTabsContextMenu,
  handleFileTreeContextMenu,
  showCurrentDocumentActionsMenu,
} from './menus.js';
import { refuseSelection } from './middle-button.js';
import { handleDocumentChromeClick, handleDocumentKeydown } from './open-surfaces.js';
import { wireRepositoryPanel } from './repository-panel-events.js';
import {
  handleSidebarTabClick,
  handleSidebarTabKeydown,
  handleWorktreeSelection,
} from './sidebar-events.js';
import { handleDocumentTabsClick, handleHistoryClick } from './tab-events.js';
import {
  handleFileTreeClick,
  handleFileTreeKeydown,
  handleFileTreeToggle,
  handleTreeFilterKeydown,
} from './tree-events.js';

/** A click whose work goes on after it; what fails there has told the user already. */
function onClick(target: HTMLElement, action: () => Promise<unknown>): void {
  target.addEventListener('click', () => {
    action().catch(() => undefined);
  });
}

/** All listeners of the page's fixed elements, installed once and kept for its life. */
export function wireEvents(): void {
  for (const type of ['pointerdown', 'mousedown', 'click', 'dblclick'] as const) {
    document.addEventListener(type, endDoubleClick, { capture: true });
  }
  for (const type of ['pointerdown', 'mousedown'] as const) {
    document.addEventListener(type, leaveFocus, { capture: true });
  }
  document.addEventListener('click', refuseControlClick, { capture: true });
  for (const type of ['mouseup', 'auxclick'] as const) {
    document.addEventListener(type, refuseSelection, { capture: true });
  }
  // A release beside the window is seen from the next move.
  for (const type of ['pointerdown', 'pointermove', 'pointerup', 'pointercancel'] as const) {
    document.addEventListener(type, notePointer, { capture: true, passive: true });
  }

  // Toolbar and tabs
  elements.sidebarToggle.addEventListener('click', toggleSidebar);
  elements.historyBack.addEventListener('click', (event) => handleHistoryClick(event, -1));
  elements.historyForward.addEventListener('click', (event) => handleHistoryClick(event, 1));
  elements.documentTabs.addEventListener('click', handleDocumentTabsClick);
  elements.documentTabs.addEventListener('contextmenu', handleDocumentTabsContextMenu);
  attachTabDrag();
  elements.documentTabs.addEventListener('wheel', handleDocumentTabsWheel, { passive: false });
  for (const button of modeButtons) {
    button.addEventListener('click', () => changeMode(button.dataset['mode'] ?? ''));
  }
  elements.themeToggle.addEventListener('click', toggleWebTheme);

  // Sidebar
  elements.sidebarTreeTabs.addEventListener('click', handleSidebarTabClick);
  elements.sidebarTreeTabs.addEventListener('keydown', handleSidebarTabKeydown);
  elements.fileTree.addEventListener('click', handleFileTreeClick);
  // It does not bubble.
  elements.fileTree.addEventListener('toggle', handleFileTreeToggle, { capture: true });
  elements.fileTree.addEventListener('keydown', handleFileTreeKeydown);
  elements.fileTree.addEventListener('focusin', rememberTreeFocus);
  elements.fileTree.addEventListener('contextmenu', handleFileTreeContextMenu);
  elements.fileTree.addEventListener('scroll', scheduleWorkbenchSessionPersist);
  elements.treeFilter.addEventListener('focus', prepareTreeSearch);
  elements.treeFilter.addEventListener('input', () => searchTree(elements.treeFilter.value));
  elements.treeFilter.addEventListener('keydown', handleTreeFilterKeydown);
  onClick(elements.frontmatterFilterToggle, toggleFrontmatterFilterPopover);
  elements.frontmatterFilterPopover.addEventListener('click', handleFrontmatterFilterPopoverClick);
  elements.frontmatterActiveFilters.addEventListener('click', handleActiveFrontmatterFilterClick);
  elements.gitChangeToolbar.addEventListener('mousedown', letRemoteMergeIn);
  onClick(elements.gitSyncOpen, handlePrimaryGitSyncAction);
  onClick(elements.gitMergeRemote, mergeRemoteIntoWorkspaceManually);
  onClick(elements.worktreeSwitcherToggle, toggleWorktreeSwitcher);
  elements.worktreeSwitcherMenu.addEventListener('click', handleWorktreeSelection);

  elements.agentContextToggle.addEventListener('click', toggleAgentContextPopover);
  elements.agentContextClose.addEventListener('click', () => setAgentContextPopoverOpen(false));
  elements.agentContextList.addEventListener('click', handleAgentContextListClick);
  elements.agentContextClear.addEventListener('click', clearAgentContextItems);
  onClick(elements.agentContextCopy, copyAgentContext);
  document.addEventListener('focusin', handleAgentContextFocusIn);

  attachPaneResizing();

  // Document
  elements.documentContent.addEventListener('click', handleDocumentClick);
  elements.documentContent.addEventListener('keydown', handlePreviewContentKeydown);
  elements.documentContent.addEventListener('keydown', handleLineNumberKeydown);
  elements.documentContent.addEventListener('focusin', stopAtFocusedNumber);
  elements.documentContent.addEventListener('scroll', handlePreviewScroll);
  elements.documentContent.addEventListener('scroll', followReader);
  window.addEventListener('resize', followReader);
  elements.documentContent.addEventListener('scroll', moveLineNumbersWithTable, { capture: true });
  elements.documentContent.addEventListener('scroll', rememberScrolledPart, { capture: true });
  const besideLines = new ResizeObserver(scheduleSelectionPopoverPosition);
  besideLines.observe(elements.documentContent);
  besideLines.observe(elements.sourceEditor);
  elements.documentContent.addEventListener('scroll', syncSourceScrollFromPreview);
  elements.documentContent.addEventListener('scroll', positionLiveToolbar);
  followLinesWithLiveToolbar();
  elements.documentOutline.addEventListener('click', handleOutlineClick);
  elements.documentOutlineToggle.addEventListener('click', toggleDocumentOutline);
  onClick(elements.documentNew, () => promptNewDocument(newDocumentLocationFromCurrent()));
  onClick(elements.emptyNewDocument, () => promptNewDocument());
  elements.documentActionsMore.addEventListener('click', showCurrentDocumentActionsMenu);
  onClick(elements.documentFavoriteToggle, toggleCurrentDocumentFavorite);
  onClick(elements.copyShareLink, copyCurrentShareLink);
  onClick(elements.copySelectionPopover, copyCurrentLineReference);
  elements.addSelectionAgentContext.addEventListener('click', addCurrentSelectionToAgentContext);
  document.addEventListener('keydown', noteTextKey, { capture: true });
  document.addEventListener('keydown', handleAppShortcutKeydown, { capture: true });
  document.addEventListener('keydown', handleDocumentKeydown, { capture: true });
  document.addEventListener('keydown', handleTab, { capture: true });
  document.addEventListener('keydown', keepTabInCover);
  document.addEventListener('click', handleDocumentChromeClick);
  for (const type of ['wheel', 'pointerdown', 'touchstart', 'keydown']) {
    const options = { capture: true, passive: true };
    document.addEventListener(type, letReaderMoveOn, options);
    document.addEventListener(type, handleOutlineContentNavigationIntent, options);
  }

  // Find
  const { documentSearchInput } = elements;
  documentSearchInput.addEventListener('input', () => searchDocument(documentSearchInput.value));
  elements.documentSearch.addEventListener('keydown', handleDocumentSearchKeydown);
  elements.documentSearchPrevious.addEventListener('click', () => moveDocumentSearch(-1));
  elements.documentSearchNext.addEventListener('click', () => moveDocumentSearch(1));
  elements.documentSearchClose.addEventListener('click', () => closeDocumentSearch());
  for (const type of ['wheel', 'pointerdown', 'touchstart', 'keydown']) {
    elements.documentBody.addEventListener(type, stayWithReader, { capture: true, passive: true });
  }

  attachEarlyKeys();
  elements.sourceEditor.addEventListener('keydown', noteKey, { capture: true });
  elements.sourceEditor.addEventListener('click', followRepositoryLink);
  for (const type of ['pointerdown', 'keydown']) {
    elements.sourceEditor.addEventListener(type, restWhileWriting, { capture: true });
  }
  wireLiveToolbars();
  connectSourceEditor(editorCallbacks);
  elements.documentDeletionsToggle.addEventListener('click', toggleDeletedDocumentChanges);
  onClick(elements.unsavedTextCompare, compareVersions);
  onClick(elements.unsavedTextGoOn, goOnInNewPlace);
  onClick(elements.unsavedTextBringBack, bringBackShownFile);

  // Menu and dialogs
  elements.fileActionMenu.addEventListener('click', handleFileActionMenuClick);
  elements.fileActionMenu.addEventListener('keydown', handleFileActionMenuKeydown);
  elements.gitSyncPanel.addEventListener('mousedown', handleGitSyncPanelBackdropPress);
  elements.gitSyncPanel.addEventListener('keydown', handleGitSyncPanelKeydown);
  elements.gitSyncClose.addEventListener('click', closeGitSyncPanel);
  onClick(elements.gitSyncCopyPrompt, copyGitSyncAgentPrompt);
  wireRepositoryPanel();
  elements.appDialog.addEventListener('mousedown', handleAppDialogBackdropPress);
  elements.appDialog.addEventListener('keydown', handleAppDialogKeydown);
  elements.appDialogClose.addEventListener('click', () => closeAppDialog(false));
  elements.appDialogCancel.addEventListener('click', () => closeAppDialog(false));
  elements.appDialogConfirm.addEventListener('click', () => void confirmAppDialog());

  // Window
  window.addEventListener('dragover', refuseFile);
  window.addEventListener('drop', refuseFile);
  window.addEventListener('focus', refreshWorktreesOnWindowFocus);
  window.addEventListener('focus', handleRemoteSyncWindowFocus);
  document.addEventListener('visibilitychange', handleRemoteSyncVisibilityChange);
  window.addEventListener('online', handleReturnOfNetwork);
  window.addEventListener('resize', revealActiveDocumentTab);
  window.addEventListener('resize', positionWorktreeSwitcherMenu);
  window.addEventListener('resize', positionFrontmatterFilterPopover);
  window.addEventListener('resize', closeFileActionMenu);
  window.addEventListener('tessen-desktop-preferences', handleDesktopPreferencesEvent);
  window.addEventListener('tessen-desktop-repositories', handleDesktopRepositoriesEvent);
  window.addEventListener('tessen-desktop-shortcut', handleDesktopShortcutEvent);
  window.addEventListener('tessen-desktop-update-status', handleDesktopUpdateStatusEvent);
  elements.desktopUpdateAction.addEventListener('click', requestDesktopUpdateInstall);
  document.addEventListener('visibilitychange', handleWatchVisibilityChange);
  systemColorSchemeQuery?.addEventListener('change', handleSystemColorSchemeChange);
  for (const type of ['pointerdown', 'keydown']) {
    document.addEventListener(type, handleToolStatusActivity);
  }
  window.addEventListener('focus', handleToolStatusActivity);
  document.addEventListener('visibilitychange', handleToolStatusVisibilityChange);
  document.addEventListener('copy', copyAsOnPaper);
  window.addEventListener('beforeprint', prepareForPaper);
  window.addEventListener('beforeprint', leadLinksOutside);
  window.addEventListener('afterprint', leadLinksBack);
  window.addEventListener('beforeunload', handleBeforeUnload);
  window.addEventListener('pagehide', handlePageHide);
  document.addEventListener('visibilitychange', handlePageHidden);
}

/** The browser's own back and forward never change the document: its tab has a history of its own. */
export function guardPageHistory(): void {
  window.addEventListener('popstate', (event) => {
    event.preventDefault();
    replaceCurrentDocumentUrl();
  });
}
