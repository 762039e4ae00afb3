/*
 * Cleans untrusted session data, kept per worktree, into a shape that the workbench can open. The
 * path runs from the whole map through `normalizeSession` down to tabs, history locations and the
 * tree's state; whatever does not hold up is dropped or replaced without an error. Reading for a
 * repository, starting with a requested file and storing an open workbench all pass through these
 * same steps, so data is held to one set of rules in both directions. The functions keep no state
 * of their own.
 */
import type {
  DocumentLocation,
  SessionTab,
  TreeFocus,
  WorkbenchSession,
  WorkbenchSessions,
} from '../src/types/workbench-session.js';
import { normalizeHash, normalizeHistory, normalizeTabId } from './document-tabs.js';
import { isRecord, pathText, startsWithDrive } from './json-value.js';

export const MAX_WORKBENCH_SESSIONS = 50;
export const MAX_SESSION_TABS = 20;

/** Only keeps paths out that leave the repository; the tabs tidy the rest when they open. */
function safePath(value: unknown): string {
  // Refusal is expressed as an empty string, which callers test for.
  const path = pathText(value);
  // Only whole ".." segments count here, so a name like "..notes.md" is kept.
  const leaves = path === '..' || path.startsWith('../') || path.includes('/../');
  return leaves || path.startsWith('/') || startsWithDrive(path) ? '' : path;
}

function scrollPosition(value: unknown): number | undefined {
  // Refuses NaN, infinities and negative numbers. What remains is rounded, so 120.6 becomes 121.
  const isPosition = typeof value === 'number' && Number.isFinite(value) && value >= 0;
  return isPosition ? Math.round(value) : undefined;
}

function normalizeLocation(value: unknown): DocumentLocation | null {
  if (!isRecord(value)) return null;
  const path = safePath(value.path);
  if (path === '') return null;
  // A location needs a scroll position, so an unusable one becomes 0 here, whereas the tree's is
  // left out.
  return { path, hash: normalizeHash(value.hash), scrollTop: scrollPosition(value.scrollTop) ?? 0 };
}

function normalizeTab(value: unknown): SessionTab | null {
  // A tab may be stored as a bare path instead of an object.
  const stored: Readonly<Record<string, unknown>> = isRecord(value) ? value : { path: value };
  const path = safePath(stored.path);
  if (path === '') return null;
  const id = normalizeTabId(stored.id);
  // A tab without an id keeps nothing but its path, even if a history was stored with it.
  if (id === '') return { path };
  const hasHistory = isRecord(stored.history) && Array.isArray(stored.history.entries);
  const history = hasHistory ? normalizeHistory(stored.history, path, normalizeLocation) : null;
  if (!history) return { id, path };
  // The current history entry decides the path, so that the tab and its history agree.
  return { id, path: history.entries[history.index]?.path ?? path, history };
}

function normalizeTabs(stored: readonly unknown[]): SessionTab[] {
  const tabs: SessionTab[] = [];
  for (const value of stored) {
    const tab = normalizeTab(value);
    // Tabs with an id are the same when their ids match, whatever their paths; tabs without one
    // are compared by path. A tab with an id never matches one without.
    const isKnown = tabs.some(({ id, path }) => id === tab?.id && (id || path === tab?.path));
    if (tab && !isKnown) tabs.push(tab);
    // Counts the tabs kept, so refused or repeated entries do not use up the limit.
    if (tabs.length === MAX_SESSION_TABS) break;
  }
  return tabs;
}

function normalizeTreeFocus(value: unknown): TreeFocus | undefined {
  if (!isRecord(value)) return undefined;
  const { itemType } = value;
  const path = safePath(value.path);
  const isItem = itemType === 'file' || itemType === 'directory';
  return isItem && path !== '' ? { itemType, path } : undefined;
}

function normalizeSession(value: unknown): WorkbenchSession | null {
  if (!isRecord(value)) return null;
  const tabs = Array.isArray(value.tabs) ? normalizeTabs(value.tabs) : undefined;
  const treeScrollTop = scrollPosition(value.treeScrollTop);
  const treeFocus = normalizeTreeFocus(value.treeFocus);
  // An empty list of tabs is still a session; an active path or id alone is not.
  if (!tabs && treeScrollTop === undefined && !treeFocus) return null;

  const storedId = normalizeTabId(value.activeTabId);
  const storedPath = safePath(value.activeTabPath);
  // The active id may come only from tabs that have one, so these are searched first, by id and
  // then by path.
  const tabsWithId = tabs?.filter((tab) => tab.id) ?? [];
  const active =
    tabsWithId.find((tab) => tab.id === storedId) ??
    tabsWithId.find((tab) => tab.path === storedPath);
  // Without a match the first tab supplies the path, but no active id is given. With no tabs the
  // path is empty.
  const shown = active ?? tabs?.find((tab) => tab.path === storedPath) ?? tabs?.[0];
  // Optional fields are left out rather than set to undefined.
  return {
    ...(tabs && { tabs }),
    ...(active?.id && { activeTabId: active.id }),
    activeTabPath: shown?.path ?? '',
    ...(treeScrollTop !== undefined && { treeScrollTop }),
    ...(treeFocus && { treeFocus }),
  };
}

export function normalizeWorkbenchSessions(value: unknown): WorkbenchSessions {
  // The cut comes before the cleaning, so entries that are dropped later count towards the fifty.
  const stored = isRecord(value) ? Object.entries(value).slice(0, MAX_WORKBENCH_SESSIONS) : [];
  return Object.fromEntries(
    stored.flatMap(([worktreeId, storedSession]) => {
      const session = worktreeId === '' ? null : normalizeSession(storedSession);
      return session ? [[worktreeId, session]] : [];
    }),
  );
}

export function workbenchSessionForRepo(
  sessions: unknown,
  worktreeId: string,
): WorkbenchSession | null {
  const stored = normalizeWorkbenchSessions(sessions);
  // The own-key check keeps an id like "constructor" from finding an inherited property.
  return (Object.hasOwn(stored, worktreeId) && stored[worktreeId]) || null;
}

/** The session to start with; a file asked for at launch becomes its active tab. */
export function workbenchSessionForLaunch(
  sessions: unknown,
  worktreeId: string,
  requestedFile = '',
): WorkbenchSession | null {
  const session = workbenchSessionForRepo(sessions, worktreeId);
  const path = safePath(requestedFile);
  if (path === '') return session;

  // Takes the old active id out of the rest, so that it cannot survive beside a requested tab that
  // has no id.
  const { activeTabId, tabs = [], ...tree } = session ?? {};
  const showing = tabs.filter((tab) => tab.path === path);
  // If several tabs show the file, the one already active stays active; otherwise the first is
  // taken.
  const requested = showing.find((tab) => tab.id && tab.id === activeTabId) ?? showing[0];
  // The old active path is still in `tree`, so the new one has to come after it. Cutting from the
  // end keeps the added tab and drops the oldest position: twenty tabs and a new one lose the
  // first.
  return {
    ...tree,
    tabs: requested ? tabs : [...tabs, { path }].slice(-MAX_SESSION_TABS),
    ...(requested?.id && { activeTabId: requested.id }),
    activeTabPath: path,
  };
}

/**
 * The tree values may be null here; storing leaves them out.
 */
interface OpenWorkbench {
  readonly tabs: readonly SessionTab[];
  readonly activeTabId?: string;
  readonly activeTabPath?: string;
  readonly treeScrollTop?: number | null;
  readonly treeFocus?: TreeFocus | null;
}

/**
 * Applies the reading rules before anything is stored, so a tab with an unusable path is not
 * written.
 */
export function serializeWorkbenchSession(workbench: OpenWorkbench): WorkbenchSession {
  return normalizeSession(workbench) ?? { tabs: [], activeTabPath: '' };
}
