import { state } from '../core/state.js';
import { setSidebarCollapsed } from '../frame/layout.js';
import { showTreeItemTooltip } from '../core/tooltips.js';
import { scheduleWorkbenchSessionPersist } from '../core/session.js';
import {
  currentTreeItem,
  treeFocusSnapshot,
  treeItemByPath,
  visibleTreeItems,
} from '../sidebar/tree-focus.js';
import { openFileFromTree, setTreeDirectoryOpen } from '../sidebar/tree-rows.js';

function focusTreeItem(item: HTMLElement): void {
  item.focus({ preventScroll: true });
  item.scrollIntoView({ block: 'nearest' });
  requestAnimationFrame(() => {
    if (document.activeElement === item) showTreeItemTooltip(item);
  });
  state.lastTreeFocus = treeFocusSnapshot() ?? state.lastTreeFocus;
  scheduleWorkbenchSessionPersist();
}

function focusAdjacentTreeItem(direction: 1 | -1): void {
  const items = visibleTreeItems();
  const current = currentTreeItem();
  const position = Math.max(0, current ? items.indexOf(current) : 0) + direction;
  const next = items[Math.min(Math.max(0, position), items.length - 1)];
  if (next) focusTreeItem(next);
}

/** The element of a folder, which its row stands in; a file has none. */
function detailsOf(item: HTMLElement): HTMLDetailsElement | null {
  return item.parentElement instanceof HTMLDetailsElement ? item.parentElement : null;
}

const isDisabled = (item: HTMLElement) => item.getAttribute('aria-disabled') === 'true';

function activateTreeItem(item: HTMLElement): void {
  if (isDisabled(item)) return;
  const details = detailsOf(item);
  if (details) setTreeDirectoryOpen(details, !details.open);
  else void openFileFromTree(item.dataset['treePath'] ?? '');
}

function expandOrEnterTreeDirectory(item: HTMLElement): void {
  const details = detailsOf(item);
  if (!details || isDisabled(item)) return;
  if (!details.open) {
    setTreeDirectoryOpen(details, true);
    return;
  }
  const first = details.querySelector<HTMLElement>(':scope > .tree-list [data-tree-item]');
  if (first) focusTreeItem(first);
}

function collapseOrLeaveTreeDirectory(item: HTMLElement): void {
  const details = detailsOf(item);
  if (details?.open) {
    setTreeDirectoryOpen(details, false);
    return;
  }
  const parent = (details ?? item).parentElement?.closest('details');
  const summary = parent?.querySelector('summary');
  if (summary) focusTreeItem(summary);
}

export function handleFileTreeKeydown(event: KeyboardEvent): void {
  const item = currentTreeItem(event.target);
  if (!item || event.metaKey || event.ctrlKey || event.altKey || event.isComposing) return;
  switch (event.key) {
    case 'ArrowDown':
      focusAdjacentTreeItem(1);
      break;
    case 'ArrowUp':
      focusAdjacentTreeItem(-1);
      break;
    case 'ArrowRight':
      expandOrEnterTreeDirectory(item);
      break;
    case 'ArrowLeft':
      collapseOrLeaveTreeDirectory(item);
      break;
    case 'Enter':
      activateTreeItem(item);
      break;
    default:
      return;
  }
  event.preventDefault();
}

/** Puts the keyboard into the tree, on the shown file where it is visible. */
export function focusFileTree(): void {
  if (state.sidebarCollapsed) setSidebarCollapsed(false);
  const item = treeItemByPath(state.currentFile) ?? visibleTreeItems()[0];
  if (item) focusTreeItem(item);
}
