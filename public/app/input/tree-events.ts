import { treeDocumentTabBehaviorFromModifiers } from '../../document-tabs.js';
import { hasTreeItem } from '../../file-tree-visibility.js';
import { isForInputMethod } from '../../input-method.js';
import { focusFileTree } from '../actions/arrange-panes.js';
import { promptRenameFile } from '../actions/files/rename-file.js';
import { navigateDocumentLocation } from '../actions/open-document.js';
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import { drawRemainingRows } from '../sidebar/gradual-rows.js';
import {
  currentTreeItem,
  focusAdjacentTreeItem,
  focusTreeItem,
  visibleTreeItems,
} from '../sidebar/tree-focus.js';
import { toggleTreeDirectory } from '../sidebar/tree.js';
import { isRegularFile } from './menus.js';

async function openFileFromTree(
  path: string,
  modifiers: Pick<MouseEvent, 'metaKey' | 'ctrlKey'> = { metaKey: false, ctrlKey: false },
): Promise<void> {
  const behavior = treeDocumentTabBehaviorFromModifiers(modifiers);
  await navigateDocumentLocation({ path }, { behavior });
}

/** The element of a folder, which its row stands in; a file has none. */
function detailsOf(item: HTMLElement): HTMLDetailsElement | null {
  return item.parentElement instanceof HTMLDetailsElement ? item.parentElement : null;
}

const isDisabled = (item: HTMLElement) => item.getAttribute('aria-disabled') === 'true';

function activateTreeItem(item: HTMLElement): void {
  if (isDisabled(item)) return;
  const details = detailsOf(item);
  if (details) toggleTreeDirectory(details, !details.open);
  else void openFileFromTree(item.dataset['treePath'] ?? '');
}

function expandOrEnterTreeDirectory(item: HTMLElement): void {
  const details = detailsOf(item);
  if (!details || isDisabled(item)) return;
  if (!details.open) {
    toggleTreeDirectory(details, true);
    return;
  }
  const first = details.querySelector<HTMLElement>(':scope > .tree-list [data-tree-item]');
  if (first) focusTreeItem(first);
}

function collapseOrLeaveTreeDirectory(item: HTMLElement): void {
  const details = detailsOf(item);
  if (details?.open) {
    toggleTreeDirectory(details, false);
    return;
  }
  const parent = (details ?? item).parentElement?.closest('details');
  const summary = parent?.querySelector('summary');
  if (summary) focusTreeItem(summary);
}

export function handleFileTreeKeydown(event: KeyboardEvent): void {
  const item = currentTreeItem(event.target);
  if (!item || event.metaKey || event.ctrlKey || event.altKey || isForInputMethod(event)) return;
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
    case 'F2':
      if (!isRegularFile(item)) return;
      void promptRenameFile(item.dataset['treePath'] ?? '');
      break;
    default:
      return;
  }
  event.preventDefault();
}

export function handleFileTreeClick(event: MouseEvent): void {
  const item = currentTreeItem(event.target);
  // A double click opens a folder, and does not close it again.
  if (item?.dataset['treeItem'] === 'directory' && event.detail > 1) event.preventDefault();
  if (item?.dataset['treeItem'] !== 'file' || isDisabled(item)) return;
  void openFileFromTree(item.dataset['treePath'] ?? '', event);
}

export function handleFileTreeToggle({ target }: Event): void {
  // Drawing a folder open tells so too, after the drawing.
  if (target instanceof HTMLDetailsElement) toggleTreeDirectory(target, target.open);
}

/** The file whose path was typed, else the first that the search shows. */
function openFirstSearchResult(text: string): void {
  const path = text.trim().replaceAll('\\', '/').replace(/^\/+/, '');
  const firstFile = () => visibleTreeItems().find((item) => item.dataset['treeItem'] === 'file');
  // Many folders may stand before it.
  const first = firstFile() ?? (drawRemainingRows() ? firstFile() : undefined);
  const file = hasTreeItem(state.drawnTree, path) ? path : first?.dataset['treePath'];
  if (file) void openFileFromTree(file);
}

export function handleTreeFilterKeydown(event: KeyboardEvent): void {
  if (event.metaKey || event.ctrlKey || event.altKey || isForInputMethod(event)) return;
  if (event.key === 'Escape') focusFileTree();
  else if (event.key === 'Enter') openFirstSearchResult(elements.treeFilter.value);
  else return;
  event.preventDefault();
}
