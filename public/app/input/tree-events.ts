import { treeDocumentTabBehaviorFromModifiers } from '../../document-tabs.js';
import { navigateDocumentLocation } from '../actions/open-document.js';
import { currentTreeItem, focusAdjacentTreeItem, focusTreeItem } from '../sidebar/tree-focus.js';
import { followTreeDirectory, setTreeDirectoryOpen } from '../sidebar/tree-rows.js';

async function openFileFromTree(
  path: string,
  modifiers: Pick<MouseEvent, 'metaKey' | 'ctrlKey'> = { metaKey: false, ctrlKey: false },
): Promise<void> {
  const behavior = treeDocumentTabBehaviorFromModifiers(modifiers);
  // A server that cannot be reached leaves the shown document as it is.
  await navigateDocumentLocation({ path }, { behavior }).catch(() => false);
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

export function handleFileTreeClick(event: MouseEvent): void {
  const item = currentTreeItem(event.target);
  if (item?.dataset['treeItem'] !== 'file' || isDisabled(item)) return;
  void openFileFromTree(item.dataset['treePath'] ?? '', event);
}

export function handleFileTreeToggle({ target }: Event): void {
  if (target instanceof HTMLDetailsElement) followTreeDirectory(target);
}
