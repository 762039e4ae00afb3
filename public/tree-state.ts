import { isRecord } from './json-value.js';

/** The folders that the user opened and closed in one view of the tree. */
export interface TreeDirectoryState {
  readonly expanded: readonly string[];
  readonly collapsed: readonly string[];
}

export type TreeDirectoryStates = Readonly<Record<string, TreeDirectoryState>>;

/** Each worktree and view remembers its folders under a key of its own. */
export function treeDirectoryStateScope({
  repoId,
  view = 'all',
  showOnlyGitChanges = false,
}: {
  readonly repoId: string;
  readonly view?: string;
  readonly showOnlyGitChanges?: boolean;
}): string {
  const id = repoId.trim() || 'default';
  if (view === 'sync' || showOnlyGitChanges) return `${id}:git-changes`;
  return view === 'favorites' ? `${id}:favorites` : `${id}:all`;
}

function folderPaths(value: unknown): string[] {
  const paths: readonly unknown[] = Array.isArray(value) ? value : [];
  const isPath = (path: unknown): path is string => typeof path === 'string' && path !== '';
  return [...new Set(paths.filter(isPath))];
}

export function normalizeTreeDirectoryState(value: unknown): TreeDirectoryState {
  const { expanded, collapsed }: Readonly<Record<string, unknown>> = isRecord(value) ? value : {};
  return { expanded: folderPaths(expanded), collapsed: folderPaths(collapsed) };
}

export function normalizeTreeDirectoryStates(value: unknown): TreeDirectoryStates {
  const states = Object.entries(isRecord(value) ? value : {})
    .map(([scope, state]) => [scope, normalizeTreeDirectoryState(state)] as const)
    .filter(([scope, { expanded, collapsed }]) => scope && expanded.length + collapsed.length > 0);
  return Object.fromEntries(states);
}

export function serializeTreeDirectoryState({
  expandedDirectories,
  collapsedDirectories,
}: {
  readonly expandedDirectories: Iterable<string>;
  readonly collapsedDirectories: Iterable<string>;
}): TreeDirectoryState {
  return normalizeTreeDirectoryState({
    expanded: [...expandedDirectories],
    collapsed: [...collapsedDirectories],
  });
}

/** The desktop app's preferences hold all states; elsewhere the page keeps them itself. */
export function treeDirectoryStatesFromPreference({
  preferences,
  fallbackValue,
}: {
  readonly preferences: unknown;
  readonly fallbackValue?: unknown;
}): TreeDirectoryStates {
  const stored = isRecord(preferences) ? preferences.treeDirectories : fallbackValue;
  return normalizeTreeDirectoryStates(stored);
}

/** The list of changes is new each time, so no folder in it stays closed. */
export function treeDirectoryStateForView({
  view,
  directoryState,
}: {
  readonly view: string;
  readonly directoryState: unknown;
}): TreeDirectoryState {
  return normalizeTreeDirectoryState(view === 'sync' ? null : directoryState);
}

export function shouldRecordTreeDirectoryToggle({
  previousOpen,
  nextOpen,
  programmatic = false,
}: {
  readonly previousOpen: boolean;
  readonly nextOpen: boolean;
  readonly programmatic?: boolean;
}): boolean {
  return !programmatic && previousOpen !== nextOpen;
}

/** Whether a folder is drawn open. What the user did during a search ends with it. */
export function shouldOpenTreeDirectory({
  directoryPath,
  searchActive,
  hasBroadTreeFilter,
  searchAutoExpandedDirectories,
  searchExpandedDirectories,
  searchCollapsedDirectories,
  expandedDirectories,
  collapsedDirectories,
}: {
  readonly directoryPath: string;
  readonly searchActive: boolean;
  /** Few files are left, so all folders may show theirs. */
  readonly hasBroadTreeFilter: boolean;
  readonly searchAutoExpandedDirectories: ReadonlySet<string>;
  readonly searchExpandedDirectories: ReadonlySet<string>;
  readonly searchCollapsedDirectories: ReadonlySet<string>;
  readonly expandedDirectories: ReadonlySet<string>;
  readonly collapsedDirectories: ReadonlySet<string>;
}): boolean {
  if (searchActive) {
    if (searchCollapsedDirectories.has(directoryPath)) return false;
    return [searchExpandedDirectories, searchAutoExpandedDirectories].some((directories) =>
      directories.has(directoryPath),
    );
  }
  if (hasBroadTreeFilter) return true;
  return !collapsedDirectories.has(directoryPath) && expandedDirectories.has(directoryPath);
}

/** The folders around a file, outermost first. */
export function treeAncestorDirectories(filePath: string): string[] {
  const names = filePath.replaceAll('\\', '/').split('/').filter(Boolean);
  return names.slice(0, -1).map((_, index) => names.slice(0, index + 1).join('/'));
}

export function treeDirectoryPath(parentPath: string, name: string): string {
  return parentPath && name ? `${parentPath}/${name}` : parentPath || name;
}
