import type { TreeFocus, WorkbenchSession } from '../../../src/types/workbench-session.js';
import { hasTreeItem } from '../../file-tree-visibility.js';
import { firstWhere } from '../../first-where.js';
import { elements } from '../core/elements.js';
import { scheduleWorkbenchSessionPersist } from '../core/session.js';
import { state } from '../core/state.js';
import { showTreeItemTooltip } from '../core/tooltips.js';
import { drawRemainingRows } from './gradual-rows.js';
import { activeSidebarTabButton } from './sidebar-tabs.js';

/** Of the rows in sight, as many as are enough to find one of them again. */
const ROWS_TO_KEEP = 20;

const { fileTree } = elements;

/** The rows that no closed folder hides, from top to bottom. */
export function visibleTreeItems(): HTMLElement[] {
  return [...fileTree.querySelectorAll<HTMLElement>('[data-tree-item]')].filter(isVisibleTreeItem);
}

function isVisibleTreeItem(item: HTMLElement): boolean {
  // A folder's own row lies inside its element and shows also while the folder is closed.
  const closed = (item.closest('summary') ? item.parentElement : item)?.parentElement?.closest(
    'details:not([open])',
  );
  return !closed;
}

export function currentTreeItem(
  target: EventTarget | null = document.activeElement,
): HTMLElement | null {
  const item = target instanceof Element ? target.closest<HTMLElement>('[data-tree-item]') : null;
  return item && fileTree.contains(item) ? item : null;
}

function focusOf(item: HTMLElement | null): TreeFocus | null {
  if (!item) return null;
  const itemType = item.dataset['treeItem'] === 'directory' ? 'directory' : 'file';
  return { itemType, path: item.dataset['treePath'] ?? '' };
}

export function treeFocusSnapshot(): TreeFocus | null {
  return focusOf(currentTreeItem());
}

export function treeItemByPath(
  path: string,
  itemType: TreeFocus['itemType'] = 'file',
): HTMLElement | null {
  if (!path) return null;
  const item = visibleTreeItems().find(
    ({ dataset }) => dataset['treePath'] === path && dataset['treeItem'] === itemType,
  );
  if (item || !hasTreeItem(state.drawnTree, path, itemType)) return item ?? null;
  return drawRemainingRows() ? treeItemByPath(path, itemType) : null;
}

export function rememberTreeFocus(event: FocusEvent): void {
  const focus = focusOf(currentTreeItem(event.target));
  if (!focus) return;
  state.lastTreeFocus = focus;
  scheduleWorkbenchSessionPersist();
}

export function focusTreeItem(item: HTMLElement): void {
  item.focus({ preventScroll: true });
  item.scrollIntoView({ block: 'nearest' });
  requestAnimationFrame(() => {
    if (document.activeElement === item) showTreeItemTooltip(item);
  });
  state.lastTreeFocus = treeFocusSnapshot() ?? state.lastTreeFocus;
  scheduleWorkbenchSessionPersist();
}

export function focusAdjacentTreeItem(direction: 1 | -1): void {
  const items = visibleTreeItems();
  const current = currentTreeItem();
  const position = Math.max(0, current ? items.indexOf(current) : 0) + direction;
  const next = items[Math.min(Math.max(0, position), items.length - 1)];
  if (next) focusTreeItem(next);
}

/** Puts the focus back after its row went, unless somebody has begun to write elsewhere. */
export function restoreTreeFocus(focus: TreeFocus | null): void {
  if (!focus || document.activeElement !== document.body) return;
  const item =
    treeItemByPath(focus.path, focus.itemType) ??
    treeItemByPath(state.currentFile) ??
    visibleTreeItems()[0] ??
    // A search or view may have nothing left to show.
    activeSidebarTabButton();
  item?.focus({ preventScroll: true });
}

/** Lets the next drawing return to where the session left the tree. */
export function restoreTreePosition({ treeFocus, treeScrollTop }: WorkbenchSession): void {
  state.lastTreeFocus = treeFocus ?? null;
  state.restoredTreeScrollTop = treeScrollTop ?? null;
}

const topOf = (element: HTMLElement): number => element.getBoundingClientRect().top;

/** Looked for by halves: browsers lay out a row far away only when it is measured. */
function firstRowInSight(rows: readonly HTMLElement[]): number {
  const start = topOf(fileTree);
  return firstWhere(rows, (row) => topOf(row) >= start);
}

/**
 * Remembers the rows in sight, first the one below the pointer. The function that comes back leads to them
 * again: agents make and delete files, and nobody shall press another row than they see.
 */
export function keepRowsInSight(): () => void {
  const pointed = fileTree.querySelector<HTMLElement>('[data-tree-item]:hover');
  // Who sees the beginning goes on seeing it.
  const items = fileTree.scrollTop === 0 ? [] : visibleTreeItems();
  const first = firstRowInSight(items);
  const inSight = items.slice(first, first + ROWS_TO_KEEP);
  const rows = [...(pointed ? [pointed] : []), ...inSight].map((item) => ({
    focus: focusOf(item),
    top: topOf(item),
  }));
  return () => {
    for (const { focus, top } of rows) {
      const item = focus && treeItemByPath(focus.path, focus.itemType);
      if (!item) continue;
      fileTree.scrollTop += topOf(item) - top;
      return;
    }
  };
}

/** A hidden tree cannot be scrolled. */
export function restoreTreeScroll(): void {
  if (state.sidebarCollapsed) return;
  if (state.restoredTreeScrollTop !== null) fileTree.scrollTop = state.restoredTreeScrollTop;
  state.restoredTreeScrollTop = null;
}

/** For a document that the last session did not leave open: its row may stand far down. */
export function scrollTreeToCurrentFile(): void {
  treeItemByPath(state.currentFile)?.scrollIntoView({ block: 'center' });
}

/** The page has to be visible for it: nothing hidden takes the focus. */
export function focusRestoredTreeItem(): void {
  const { itemType, path = '' } = state.lastTreeFocus ?? {};
  treeItemByPath(path, itemType)?.focus({ preventScroll: true });
}
