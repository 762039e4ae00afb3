import { type ListPlacement, moveBeside } from './document-tabs.js';
import { isRecord, trimmedText } from './json-value.js';

/** The desktop shell acts on these addresses before anything loads. */
export const REPOSITORY_PANEL_SHOW_URL = 'corvane://show-repositories';
export const REPOSITORY_PANEL_CLOSE_URL = 'corvane://close-repositories';
export const REPOSITORY_PANEL_SWITCH_URL = 'corvane://switch-repository';
export const REPOSITORY_PANEL_REMOVE_URL = 'corvane://remove-repository';
export const REPOSITORY_PANEL_REORDER_URL = 'corvane://reorder-repositories';
export const REPOSITORY_PANEL_OPEN_URL = 'corvane://open-repository';

export const REPOSITORY_PANEL_SHORTCUT_LIMIT = 9;

/** A repository that the desktop shell keeps open. */
export interface RepositoryPanelItem {
  readonly id: string;
  readonly name: string;
  /** The folder above, where two repositories have the same name. */
  readonly context: string;
  readonly current: boolean;
}

/** What the page is given whenever the panel shall be shown. */
export interface RepositoryPanelPayload {
  readonly repositories: readonly RepositoryPanelItem[];
  /** The folder of a repository that was just removed from the list. */
  readonly notice?: { readonly kind: 'removed'; readonly repository: string };
}

export interface VisibleRepositoryPanelItem extends RepositoryPanelItem {
  readonly shortcut: number | null;
}

export function normalizeRepositoryPanelItems(items: unknown): RepositoryPanelItem[] {
  const normalized = new Map<string, RepositoryPanelItem>();
  for (const item of Array.isArray(items) ? items.filter(isRecord) : []) {
    const id = trimmedText(item.id);
    const name = trimmedText(item.name);
    if (id === '' || name === '' || normalized.has(id)) continue;
    const context = trimmedText(item.context);
    normalized.set(id, { id, name, context, current: item.current === true });
  }
  return [...normalized.values()];
}

/** The items that hold every word of the query. Only those that can be switched to get a number. */
export function visibleRepositoryPanelItems(
  items: unknown,
  query = '',
): VisibleRepositoryPanelItem[] {
  const words = query.toLocaleLowerCase().split(/\s+/);
  let shortcut = 0;
  return normalizeRepositoryPanelItems(items)
    .filter(({ name, context }) => {
      const text = `${name} ${context}`.toLocaleLowerCase();
      return words.every((word) => text.includes(word));
    })
    .map((item) => {
      if (!item.current) shortcut += 1;
      const hasShortcut = !item.current && shortcut <= REPOSITORY_PANEL_SHORTCUT_LIMIT;
      return { ...item, shortcut: hasShortcut ? shortcut : null };
    });
}

export function defaultRepositoryPanelSelection(items: readonly RepositoryPanelItem[]): string {
  return (items.find((item) => !item.current) ?? items[0])?.id ?? '';
}

/** Goes up for a negative direction, else down, around both ends. */
export function moveRepositoryPanelSelection(
  items: readonly RepositoryPanelItem[],
  selectedId: string,
  direction: number,
): string {
  const position = items.findIndex((item) => item.id === selectedId);
  const next = direction < 0 ? Math.max(position, 0) - 1 : (position + 1) % items.length;
  return items.at(next)?.id ?? '';
}

export function reorderRepositoryPanelItems(
  items: unknown,
  movedId: string,
  targetId: string,
  placement: ListPlacement = 'before',
): RepositoryPanelItem[] {
  return moveBeside(normalizeRepositoryPanelItems(items), movedId, targetId, placement);
}

export function repositoryPanelItemForShortcut(
  items: readonly VisibleRepositoryPanelItem[],
  shortcut: number,
): VisibleRepositoryPanelItem | null {
  return items.find((item) => item.shortcut === shortcut) ?? null;
}

const ACTION_URLS: ReadonlyMap<string, string> = new Map([
  ['show', REPOSITORY_PANEL_SHOW_URL],
  ['close', REPOSITORY_PANEL_CLOSE_URL],
  ['switch', REPOSITORY_PANEL_SWITCH_URL],
  ['remove', REPOSITORY_PANEL_REMOVE_URL],
  ['open', REPOSITORY_PANEL_OPEN_URL],
]);

export function repositoryPanelActionUrl(action: string, repositoryId = ''): string {
  const url = ACTION_URLS.get(action) ?? '';
  const id = repositoryId.trim();
  return url && id ? `${url}?${new URLSearchParams({ id }).toString()}` : url;
}

/** Empty unless the ids can be a new order of the open repositories. */
export function repositoryPanelReorderUrl(repositoryIds: readonly string[]): string {
  const ids = repositoryIds.map((id) => id.trim());
  const areDistinct = new Set(ids).size === ids.length;
  if (ids.length < 2 || !areDistinct || !ids.every((id) => /^[0-9a-f]{16}$/.test(id))) return '';
  const query = new URLSearchParams(ids.map((id): [string, string] => ['id', id]));
  return `${REPOSITORY_PANEL_REORDER_URL}?${query.toString()}`;
}

export function repositoryHeaderUsesWorktreeSelector({
  currentWorktree = null,
  worktreeCount = 0,
}: {
  readonly currentWorktree?: object | null;
  readonly worktreeCount?: number;
}): boolean {
  return currentWorktree !== null && worktreeCount > 1;
}
