import type { ViewMode } from './preferences.js';

/** The workbench's commands that need nothing but their name. */
export type PlainCommand =
  | 'previous-tab'
  | 'next-tab'
  | 'history-back'
  | 'history-forward'
  | 'toggle-sidebar'
  | 'toggle-document-outline'
  | 'switch-last-tab'
  | 'close-current-tab'
  | 'toggle-favorite'
  | 'focus-file-search'
  | 'focus-file-tree'
  | 'find-in-document'
  | 'copy-document-path'
  | 'copy-document-share-link'
  | 'open-document-github'
  | 'open-document-source'
  | 'reveal-file-manager'
  | 'show-keyboard-shortcuts'
  | 'show-tessen-help';

/** The desktop app sends them while it knows the panel of repositories to be open. */
export type RepositoryPanelAction =
  | { readonly command: 'repository-panel-open-another' }
  | { readonly command: 'repository-panel-switch-shortcut'; readonly shortcut: number };

/** What a key or a menu of the desktop app asks of the workbench. */
export type ShortcutAction =
  | { readonly command: PlainCommand }
  | { readonly command: 'switch-sidebar-tab'; readonly tab: 'all' | 'favorites' | 'sync' }
  | { readonly command: 'switch-tab-at-index'; readonly index: number }
  | { readonly command: 'set-mode'; readonly mode: ViewMode };
