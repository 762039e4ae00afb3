import {
  normalizeTreeDirectoryStates,
  serializeTreeDirectoryState,
  treeAncestorDirectories,
  treeDirectoryStateForView,
  treeDirectoryStateScope,
} from '../../tree-state.js';
import { persistAppPreference, storeLocally } from '../core/preferences.js';
import { state } from '../core/state.js';
import {
  readTreeDirectoryStates,
  TREE_DIRECTORY_STORAGE_KEY,
} from '../core/stored-directory-states.js';
import {
  isTreeTextSearchActive,
  recordSearchDirectoryToggle,
  resetTreeSearchDirectoryState,
} from './tree-search.js';

function currentScope(): string {
  return treeDirectoryStateScope({ repoId: state.currentWorktreeId, view: state.sidebarTab });
}

/** Reads which folders stand open in the current worktree and view. */
export function restoreTreeDirectoryState(): void {
  const { expanded, collapsed } = treeDirectoryStateForView({
    view: state.sidebarTab,
    directoryState: state.treeDirectoryStates[currentScope()],
  });
  state.expandedTreeDirectories = new Set(expanded);
  state.collapsedTreeDirectories = new Set(collapsed);
  resetTreeSearchDirectoryState();
}

/** Opens the folders around the first document, but none that the user had closed. */
export function seedInitialTreeDirectoryExpansion(): void {
  const wanted = treeAncestorDirectories(state.currentFile).filter(
    (folder) => !state.collapsedTreeDirectories.has(folder),
  );
  state.expandedTreeDirectories = new Set([...state.expandedTreeDirectories, ...wanted]);
}

/** Opens folders for good, so that something in them can be seen. */
export function openTreeDirectories(directoryPaths: readonly string[]): void {
  const collapsed = new Set(state.collapsedTreeDirectories);
  for (const path of directoryPaths) collapsed.delete(path);
  state.collapsedTreeDirectories = collapsed;
  state.expandedTreeDirectories = new Set([...state.expandedTreeDirectories, ...directoryPaths]);
  persistTreeDirectoryState();
}

/** What the user opens and closes during a search ends with it. */
export function recordTreeDirectoryToggle(directoryPath: string, open: boolean): void {
  if (isTreeTextSearchActive()) {
    recordSearchDirectoryToggle(directoryPath, open);
    return;
  }
  const expanded = new Set(state.expandedTreeDirectories);
  const collapsed = new Set(state.collapsedTreeDirectories);
  (open ? expanded : collapsed).add(directoryPath);
  (open ? collapsed : expanded).delete(directoryPath);
  state.expandedTreeDirectories = expanded;
  state.collapsedTreeDirectories = collapsed;
  persistTreeDirectoryState();
}

function persistTreeDirectoryState(): void {
  const current = serializeTreeDirectoryState({
    expandedDirectories: state.expandedTreeDirectories,
    collapsedDirectories: state.collapsedTreeDirectories,
  });
  state.treeDirectoryStates = normalizeTreeDirectoryStates({
    ...state.treeDirectoryStates,
    ...(!state.desktopPreferencesAvailable && readTreeDirectoryStates(null)),
    [currentScope()]: current,
  });
  storeLocally(TREE_DIRECTORY_STORAGE_KEY, JSON.stringify(state.treeDirectoryStates));
  persistAppPreference('treeDirectories', state.treeDirectoryStates);
}
