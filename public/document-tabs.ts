import type { KeyPress } from '../src/types/keyboard.js';
import type { DocumentHistory, DocumentLocation } from '../src/types/workbench-session.js';
import { isRecord, pathText, startsWithDrive, trimmedText } from './json-value.js';
import { isShortcut, SHORTCUTS } from './shortcut-commands.js';

export const MAX_DOCUMENT_TAB_HISTORY_ENTRIES = 50;

const MAX_HASH_LENGTH = 512;
const MAX_TAB_ID_LENGTH = 128;
const MAX_SCROLL_TOP = 10_000_000;

export interface DocumentTab {
  readonly id: string;
  /** That of the current history entry. */
  readonly path: string;
  readonly history: DocumentHistory;
}

export interface TabNavigationResult {
  readonly tabs: readonly DocumentTab[];
  readonly activeTabId: string;
  /** The tab that the operation created, else empty. */
  readonly openedTabId: string;
  readonly location: DocumentLocation | null;
}

export type TabBehavior = 'current' | 'background' | 'foreground';

/** What every operation is given. The list may come from storage, so each one normalises it. */
interface TabStrip {
  readonly tabs: readonly DocumentTab[];
  readonly activeTabId?: string | undefined;
}

function normalizePath(value: unknown): string {
  const path = pathText(value);
  const segments = path.split('/');
  if (path.startsWith('/') || startsWithDrive(path) || segments.includes('..')) return '';
  return segments.filter((segment) => segment !== '' && segment !== '.').join('/');
}

export function normalizeHash(value: unknown): string {
  const hash = trimmedText(value);
  if (hash === '') return '';
  return (hash.startsWith('#') ? hash : `#${hash}`).slice(0, MAX_HASH_LENGTH);
}

export function normalizeTabId(value: unknown): string {
  const id = trimmedText(value);
  return id.length <= MAX_TAB_ID_LENGTH ? id : '';
}

function normalizeScrollTop(value: unknown): number {
  const isPosition = typeof value === 'number' && Number.isFinite(value) && value > 0;
  return isPosition ? Math.min(Math.round(value), MAX_SCROLL_TOP) : 0;
}

function normalizeLocation(value: unknown): DocumentLocation | null {
  if (!isRecord(value)) return null;
  const path = normalizePath(value.path);
  if (path === '') return null;
  return { path, hash: normalizeHash(value.hash), scrollTop: normalizeScrollTop(value.scrollTop) };
}

/** Keeps the entries around the current one when there are too many. */
export function normalizeHistory(
  value: unknown,
  fallbackPath: unknown,
  readLocation: (entry: unknown) => DocumentLocation | null,
): DocumentHistory | null {
  const stored: Readonly<Record<string, unknown>> = isRecord(value) ? value : {};
  const storedEntries: readonly unknown[] = Array.isArray(stored.entries) ? stored.entries : [];
  const entries = storedEntries.flatMap((entry) => readLocation(entry) ?? []);
  if (entries.length === 0) {
    const fallback = readLocation({ path: fallbackPath });
    return fallback && { entries: [fallback], index: 0 };
  }
  const last = entries.length - 1;
  const requested = Number.isInteger(stored.index) ? Number(stored.index) : last;
  const index = Math.max(0, Math.min(requested, last));
  const start = Math.max(0, index + 1 - MAX_DOCUMENT_TAB_HISTORY_ENTRIES);
  return {
    entries: entries.slice(start, start + MAX_DOCUMENT_TAB_HISTORY_ENTRIES),
    index: index - start,
  };
}

function freeTabId(taken: { has: (id: string) => boolean }): string {
  let number = 1;
  while (taken.has(`tab-${number}`)) number += 1;
  return `tab-${number}`;
}

export function normalizeDocumentTabs(tabs: unknown): DocumentTab[] {
  const normalized = new Map<string, DocumentTab>();
  for (const tab of Array.isArray(tabs) ? tabs.filter(isRecord) : []) {
    const history = normalizeHistory(tab.history, tab.path, normalizeLocation);
    const path = history?.entries[history.index]?.path;
    if (!history || !path) continue;
    const requestedId = normalizeTabId(tab.id);
    const keepsId = requestedId !== '' && !normalized.has(requestedId);
    const id = keepsId ? requestedId : freeTabId(normalized);
    normalized.set(id, { id, path, history });
  }
  return [...normalized.values()];
}

interface OpenStrip {
  readonly tabs: readonly DocumentTab[];
  readonly active: DocumentTab | undefined;
}

function openStrip({
  tabs,
  activeTabId,
  activePath,
}: TabStrip & { readonly activePath?: string | undefined }): OpenStrip {
  const normalized = normalizeDocumentTabs(tabs);
  const path = normalizePath(activePath);
  const active =
    normalized.find((tab) => tab.id === activeTabId) ??
    normalized.find((tab) => tab.path === path) ??
    normalized[0];
  return { tabs: normalized, active };
}

export function resolveActiveDocumentTabId(
  strip: TabStrip & { readonly activePath?: string | undefined },
): string {
  return openStrip(strip).active?.id ?? '';
}

function currentLocation({ history }: DocumentTab): DocumentLocation | null {
  const location = history.entries[history.index];
  return location ? { ...location } : null;
}

/** Normalising once more moves each tab's path along with its history and clamps what has grown. */
function navigationResult(
  changedTabs: readonly DocumentTab[],
  activeTab: DocumentTab | undefined,
  openedTabId = '',
): TabNavigationResult {
  const { tabs, active } = openStrip({ tabs: changedTabs, activeTabId: activeTab?.id ?? '' });
  return {
    tabs,
    activeTabId: active?.id ?? '',
    openedTabId,
    location: active ? currentLocation(active) : null,
  };
}

function withActiveHistory(
  tabs: readonly DocumentTab[],
  active: DocumentTab,
  history: DocumentHistory,
): TabNavigationResult {
  const changed = tabs.map((tab) => (tab === active ? { ...tab, history } : tab));
  return navigationResult(changed, active);
}

export function activeDocumentLocation(strip: TabStrip): DocumentLocation | null {
  const { active } = openStrip(strip);
  return active ? currentLocation(active) : null;
}

export function activeDocumentPath(strip: TabStrip): string {
  return openStrip(strip).active?.path ?? '';
}

export function navigateDocumentTab({
  location,
  behavior = 'current',
  ...strip
}: TabStrip & {
  readonly location: Partial<DocumentLocation>;
  readonly behavior?: TabBehavior;
}): TabNavigationResult {
  const { tabs, active } = openStrip(strip);
  const target = normalizeLocation(location);
  if (!target) return navigationResult(tabs, active);

  const opensTab = behavior === 'background' || behavior === 'foreground';
  if (opensTab || !active) {
    const id = freeTabId(new Set(tabs.map((tab) => tab.id)));
    const opened = { id, path: target.path, history: { entries: [target], index: 0 } };
    return navigationResult([...tabs, opened], behavior === 'background' ? active : opened, id);
  }

  const { entries, index } = active.history;
  const current = currentLocation(active);
  if (current?.path === target.path && current.hash === target.hash) {
    return navigationResult(tabs, active);
  }
  const visited = [...entries.slice(0, index + 1), target];
  return withActiveHistory(tabs, active, { entries: visited, index: index + 1 });
}

export function activateDocumentTab({
  targetTabId,
  ...strip
}: TabStrip & { readonly targetTabId: string }): TabNavigationResult {
  const { tabs, active } = openStrip(strip);
  return navigationResult(tabs, tabs.find((tab) => tab.id === targetTabId) ?? active);
}

/** Goes back for a negative direction, forward for a positive one. */
export function moveDocumentTabHistory({
  direction,
  ...strip
}: TabStrip & { readonly direction: number }): TabNavigationResult {
  const { tabs, active } = openStrip(strip);
  if (!active) return navigationResult(tabs, active);
  const index = active.history.index + (Math.sign(direction) || 0);
  return withActiveHistory(tabs, active, { ...active.history, index });
}

export function documentTabHistoryAvailability(strip: TabStrip): {
  readonly canGoBack: boolean;
  readonly canGoForward: boolean;
} {
  const { entries, index } = openStrip(strip).active?.history ?? { entries: [], index: 0 };
  return { canGoBack: index > 0, canGoForward: index < entries.length - 1 };
}

/** Remembers where the reader is, without adding to the history. */
export function updateActiveDocumentTabLocation({
  location,
  ...strip
}: TabStrip & { readonly location: Partial<DocumentLocation> }): TabNavigationResult {
  const { tabs, active } = openStrip(strip);
  const updated = active && normalizeLocation({ ...currentLocation(active), ...location });
  if (!updated) return navigationResult(tabs, active);
  const { entries, index } = active.history;
  return withActiveHistory(tabs, active, { entries: entries.with(index, updated), index });
}

/** Takes back what one step did to the tabs, and nothing that was done to them since. */
export function takeTabsBack({
  before,
  after,
  ...strip
}: TabStrip & { readonly before: TabStrip; readonly after: TabStrip }): TabNavigationResult {
  const idsOf = ({ tabs }: TabStrip) => new Set(tabs.map(({ id }) => id));
  const [idsBefore, idsAfter] = [idsOf(before), idsOf(after)];
  const kept = openStrip(strip)
    .tabs.filter(({ id }) => idsBefore.has(id) || !idsAfter.has(id))
    .map((tab) => {
      const earlier = before.tabs.find(({ id }) => id === tab.id);
      return earlier && tab.id === after.activeTabId ? earlier : tab;
    });
  for (const [position, tab] of before.tabs.entries()) {
    if (!idsAfter.has(tab.id)) kept.splice(position, 0, tab);
  }
  const active = kept.find(({ id }) => id === before.activeTabId);
  return navigationResult(kept, active);
}

export function closeDocumentTab({
  targetTabId,
  ...strip
}: TabStrip & { readonly targetTabId: string }): TabNavigationResult {
  const { tabs, active } = openStrip(strip);
  const position = tabs.findIndex((tab) => tab.id === targetTabId);
  if (position < 0) return navigationResult(tabs, active);
  const remaining = tabs.toSpliced(position, 1);
  const neighbour = remaining[position] ?? remaining.at(-1);
  return navigationResult(remaining, active?.id === targetTabId ? neighbour : active);
}

export function closeOtherDocumentTabs({
  tabs,
  targetTabId,
}: TabStrip & { readonly targetTabId: string }): TabNavigationResult {
  const normalized = normalizeDocumentTabs(tabs);
  const target = normalized.find((tab) => tab.id === targetTabId);
  return navigationResult(target ? [target] : normalized, target);
}

export function closeDocumentTabsToRight({
  targetTabId,
  ...strip
}: TabStrip & { readonly targetTabId: string }): TabNavigationResult {
  const { tabs, active } = openStrip(strip);
  const position = tabs.findIndex((tab) => tab.id === targetTabId);
  if (position < 0) return navigationResult(tabs, active);
  const remaining = tabs.slice(0, position + 1);
  return navigationResult(remaining, remaining.find((tab) => tab === active) ?? remaining.at(-1));
}

export type ListPlacement = 'before' | 'after';

/** Puts one item beside another; the list stays as it is when either is missing. */
export function moveBeside<Item extends { readonly id: string }>(
  items: readonly Item[],
  movedId: string,
  targetId: string,
  placement: ListPlacement,
): Item[] {
  const moved = items.find((item) => item.id === movedId);
  const others = items.filter((item) => item !== moved);
  const position = others.findIndex((item) => item.id === targetId);
  if (!moved || position < 0) return [...items];
  return others.toSpliced(placement === 'after' ? position + 1 : position, 0, moved);
}

export function reorderDocumentTabs({
  tabs,
  sourceTabId,
  targetTabId,
  placement = 'before',
}: TabStrip & {
  readonly sourceTabId: string;
  readonly targetTabId: string;
  readonly placement?: ListPlacement;
}): DocumentTab[] {
  return moveBeside(normalizeDocumentTabs(tabs), sourceTabId, targetTabId, placement);
}

export function replaceDocumentTabPath({
  tabs,
  fromPath,
  toPath,
}: TabStrip & { readonly fromPath: string; readonly toPath: string }): DocumentTab[] {
  const normalized = normalizeDocumentTabs(tabs);
  const [from, to] = [normalizePath(fromPath), normalizePath(toPath)];
  if (to === '') return normalized;
  const renamed = normalized.map((tab) => {
    const entries = tab.history.entries.map((entry) =>
      entry.path === from ? { ...entry, path: to } : entry,
    );
    return { ...tab, history: { ...tab.history, entries } };
  });
  return normalizeDocumentTabs(renamed);
}

/** Forgets a deleted file. A tab that showed it goes back to the nearest entry that is left. */
export function removeDocumentTabPath({
  filePath,
  ...strip
}: TabStrip & { readonly filePath: string }): TabNavigationResult {
  const { tabs, active } = openStrip(strip);
  const path = normalizePath(filePath);
  const remaining = tabs.flatMap((tab) => {
    const { entries, index } = tab.history;
    const kept = entries.filter((entry) => entry.path !== path);
    const keptUpToCurrent = entries.slice(0, index + 1).filter((entry) => entry.path !== path);
    const history = { entries: kept, index: keptUpToCurrent.length - 1 };
    return kept.length > 0 ? { ...tab, history } : [];
  });
  const activePosition = tabs.findIndex((tab) => tab === active);
  const next =
    remaining.find((tab) => tab.id === active?.id) ?? remaining[activePosition] ?? remaining.at(-1);
  return navigationResult(remaining, next);
}

export function tabTitleFromPath(path: string): string {
  const name = path.replaceAll('\\', '/').split('/').findLast(Boolean);
  return name ?? (path || 'Untitled');
}

/** For a click on a link in a document. */
export function documentTabBehaviorFromModifiers({
  metaKey,
  ctrlKey,
  shiftKey,
}: KeyPress): TabBehavior {
  if (!metaKey && !ctrlKey) return 'current';
  return shiftKey ? 'foreground' : 'background';
}

/** For a click on a file in the tree. */
export function treeDocumentTabBehaviorFromModifiers({
  metaKey,
  ctrlKey,
}: KeyPress): 'current' | 'foreground' {
  return metaKey || ctrlKey ? 'foreground' : 'current';
}

export function isTreeDocumentNewTabShortcut(event: KeyPress): boolean {
  return isShortcut(event, SHORTCUTS.activeTab);
}
