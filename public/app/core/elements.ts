type ElementType<T extends HTMLElement> = abstract new () => T;

/** An element that the page's markup has to hold. */
function byId(id: string): HTMLElement;
function byId<T extends HTMLElement>(id: string, type: ElementType<T>): T;
function byId(id: string, type: ElementType<HTMLElement> = HTMLElement): HTMLElement {
  const element = document.getElementById(id);
  if (!(element instanceof type)) throw new Error(`The page has no element "${id}".`);
  return element;
}

/** The fixed elements of the page, looked up once. */
export const elements = {
  // Shell
  appShell: byId('app-shell'),
  workbenchLoading: byId('workbench-loading'),
  workspaceSidebar: byId('workspace-sidebar'),
  // Sidebar and tree
  fileTree: byId('file-tree'),
  sidebarTreeTabs: byId('sidebar-tree-tabs'),
  sidebarSyncCount: byId('sidebar-sync-count'),
  treeControls: byId('tree-controls'),
  treeSearchRow: byId('tree-search-row'),
  treeFilter: byId('tree-filter', HTMLInputElement),
  sidebarResizer: byId('sidebar-resizer'),
  sidebarToggle: byId('sidebar-toggle', HTMLButtonElement),
  // Repository
  repositoryTitle: byId('repository-title'),
  repositoryPanelToggle: byId('repository-panel-toggle', HTMLButtonElement),
  repositoryPanel: byId('repository-panel'),
  repositoryPanelClose: byId('repository-panel-close', HTMLButtonElement),
  repositoryPanelSearch: byId('repository-panel-search', HTMLInputElement),
  repositoryPanelList: byId('repository-panel-list'),
  repositoryPanelEmpty: byId('repository-panel-empty'),
  repositoryPanelOpen: byId('repository-panel-open', HTMLButtonElement),
  // Worktree and branch
  worktreeSwitcher: byId('worktree-switcher'),
  worktreeSwitcherToggle: byId('worktree-switcher-toggle', HTMLButtonElement),
  worktreeSwitcherMenu: byId('worktree-switcher-menu'),
  worktreeCurrentName: byId('worktree-current-name'),
  worktreeCurrentBranch: byId('worktree-current-branch'),
  branchStatus: byId('branch-status'),
  // Toolbar and tabs
  historyBack: byId('history-back', HTMLButtonElement),
  historyForward: byId('history-forward', HTMLButtonElement),
  documentTabs: byId('document-tabs'),
  documentNew: byId('document-new', HTMLButtonElement),
  modeReadonlyStatus: byId('mode-readonly-status'),
  themeToggle: byId('theme-toggle', HTMLButtonElement),
  // Document actions
  floatingDocumentActions: byId('floating-document-actions'),
  documentDeletionsToggle: byId('document-deletions-toggle', HTMLButtonElement),
  documentFavoriteToggle: byId('document-favorite-toggle', HTMLButtonElement),
  copyShareLink: byId('copy-share-link', HTMLButtonElement),
  documentActionsMore: byId('document-actions-more', HTMLButtonElement),
  emptyNewDocument: byId('empty-new-document', HTMLButtonElement),
  fileActionMenu: byId('file-action-menu'),
  // Document area
  documentBody: byId('document-body'),
  documentOutline: byId('document-outline'),
  documentOutlineResizer: byId('document-outline-resizer'),
  documentOutlineToggle: byId('document-outline-toggle', HTMLButtonElement),
  documentWorkspace: byId('document-workspace'),
  documentContent: byId('document-content'),
  shownDocument: byId('shown-document'),
  documentEmptyState: byId('document-empty-state'),
  documentEmptyTitle: byId('document-empty-title'),
  documentEmptyDetail: byId('document-empty-detail'),
  sourceSplitter: byId('source-splitter'),
  sourceEditorPane: byId('source-editor-pane'),
  earlyKeys: byId('early-keys', HTMLTextAreaElement),
  sourceEditor: byId('source-editor'),
  documentRemoteMergeStatus: byId('document-remote-merge-status'),
  sourceSyncStatus: byId('source-sync-status'),
  unsavedTextNotice: byId('unsaved-text-notice'),
  unsavedTextMessage: byId('unsaved-text-message'),
  unsavedTextCompare: byId('unsaved-text-compare', HTMLButtonElement),
  unsavedTextGoOn: byId('unsaved-text-go-on', HTMLButtonElement),
  unsavedTextBringBack: byId('unsaved-text-bring-back', HTMLButtonElement),
  // Frontmatter filters
  frontmatterFilterToggle: byId('frontmatter-filter-toggle', HTMLButtonElement),
  frontmatterActiveFilters: byId('frontmatter-active-filters'),
  frontmatterFilterPopover: byId('frontmatter-filter-popover'),
  // Git
  gitChangeToolbar: byId('git-change-toolbar'),
  gitChangeLabel: byId('git-change-label'),
  gitRemoteStatus: byId('git-remote-status'),
  gitRemoteDetail: byId('git-remote-detail'),
  gitMergeRemote: byId('git-merge-remote', HTMLButtonElement),
  gitSyncOpen: byId('git-sync-open', HTMLButtonElement),
  gitSyncPanel: byId('git-sync-panel'),
  gitSyncCard: byId('git-sync-card'),
  gitSyncClose: byId('git-sync-close', HTMLButtonElement),
  gitSyncResult: byId('git-sync-result'),
  gitSyncResultTitle: byId('git-sync-result-title'),
  gitSyncResultHelp: byId('git-sync-result-help'),
  gitSyncAgentPrompt: byId('git-sync-agent-prompt', HTMLTextAreaElement),
  gitSyncCopyPrompt: byId('git-sync-copy-prompt', HTMLButtonElement),
  // Desktop update
  desktopUpdatePanel: byId('desktop-update-panel'),
  desktopUpdateTitle: byId('desktop-update-title'),
  desktopUpdateDetail: byId('desktop-update-detail'),
  desktopUpdateAction: byId('desktop-update-action', HTMLButtonElement),
  // Dialog
  appDialog: byId('app-dialog'),
  appDialogCard: byId('app-dialog-card'),
  appDialogTitle: byId('app-dialog-title'),
  appDialogMessage: byId('app-dialog-message'),
  appDialogContent: byId('app-dialog-content'),
  appDialogInputWrap: byId('app-dialog-input-wrap'),
  appDialogInputLabel: byId('app-dialog-input-label'),
  appDialogInput: byId('app-dialog-input', HTMLInputElement),
  appDialogFields: byId('app-dialog-fields'),
  appDialogClose: byId('app-dialog-close', HTMLButtonElement),
  appDialogCancel: byId('app-dialog-cancel', HTMLButtonElement),
  appDialogConfirm: byId('app-dialog-confirm', HTMLButtonElement),
  appDialogActions: byId('app-dialog-actions'),
  // Line selection and agent context
  selectionPopover: byId('selection-popover'),
  copySelectionPopover: byId('copy-selection-popover', HTMLButtonElement),
  addSelectionAgentContext: byId('add-selection-agent-context', HTMLButtonElement),
  agentContextWidget: byId('agent-context-widget'),
  agentContextPopover: byId('agent-context-popover'),
  agentContextToggle: byId('agent-context-toggle', HTMLButtonElement),
  agentContextToggleCount: byId('agent-context-toggle-count'),
  agentContextClose: byId('agent-context-close', HTMLButtonElement),
  agentContextList: byId('agent-context-list'),
  agentContextEmpty: byId('agent-context-empty'),
  agentContextClear: byId('agent-context-clear', HTMLButtonElement),
  agentContextCopy: byId('agent-context-copy', HTMLButtonElement),
  // Live toolbars
  imagePopover: byId('image-popover'),
  linkPopover: byId('link-popover'),
  frontmatterFieldPopover: byId('frontmatter-field-popover'),
  // Find
  documentSearch: byId('document-search'),
  documentSearchInput: byId('document-search-input', HTMLInputElement),
  documentSearchCount: byId('document-search-count'),
  documentSearchPrevious: byId('document-search-previous', HTMLButtonElement),
  documentSearchNext: byId('document-search-next', HTMLButtonElement),
  documentSearchClose: byId('document-search-close', HTMLButtonElement),
  // Feedback
  copyToast: byId('copy-toast'),
  uiTooltip: byId('ui-tooltip'),
} as const;

function byClass(className: string): HTMLElement {
  const element = document.querySelector<HTMLElement>(`.${className}`);
  if (!element) throw new Error(`The page has no element of the class "${className}".`);
  return element;
}

export const windowToolbar = byClass('window-toolbar');
/** The pane that holds everything about the document. */
export const previewPane = byClass('preview-pane');
export const modeButtons = [...document.querySelectorAll<HTMLButtonElement>('[data-mode]')];
export const sidebarTabButtons = [
  ...document.querySelectorAll<HTMLButtonElement>('[data-sidebar-tab]'),
];
