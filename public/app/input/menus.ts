// Which menu opens where, and what stands in it.
import { isMarkdownPath } from '../../file-address.js';
import { elements } from '../core/elements.js';
import { isFavoriteItem } from '../core/favorites.js';
import { showFileActionMenu, showMenuBelow } from '../core/menu.js';
import { parentDirectoryPath } from '../core/paths.js';
import { state } from '../core/state.js';
import type { MenuEntry } from '../core/state/frame.js';
import { currentTreeItem } from '../sidebar/tree-focus.js';
import {
  closingItems,
  copyPathItem,
  deleteItem,
  favoriteItem,
  fileManagerItem,
  githubItem,
  newDocumentItem,
  newFolderItem,
  newTabItem,
  renameItem,
  shareItem,
  systemItem,
  treeRowItem,
} from './menu-items.js';

/** They are names for something else, which the file operations leave alone. */
const IRREGULAR_KINDS = ['symlink', 'submodule', 'placeholder'];

export function isRegularFile({ dataset }: HTMLElement): boolean {
  const { treeItem, treeKind = '', treeMissing } = dataset;
  return treeItem === 'file' && !treeMissing && !IRREGULAR_KINDS.includes(treeKind);
}

function directoryMenu({ dataset }: HTMLElement, path: string): readonly MenuEntry[] {
  return [
    favoriteItem({ type: 'directory', path }),
    null,
    newDocumentItem({ directoryPath: path }),
    newFolderItem(path),
    ...(dataset['treePlaceholderOnly'] ? [null, deleteItem(path, 'menu.deleteFolder')] : []),
    null,
    fileManagerItem(path),
    copyPathItem(path, 'menu.copyDirectoryPath'),
  ];
}

function fileMenu(item: HTMLElement, path: string): readonly MenuEntry[] {
  const isMarkdown = isMarkdownPath(path);
  return [
    ...(isMarkdown ? [favoriteItem({ type: 'document', path }), null, shareItem(path)] : []),
    copyPathItem(path),
    null,
    newTabItem(path),
    githubItem(path),
    fileManagerItem(path),
    null,
    newDocumentItem({ directoryPath: parentDirectoryPath(path), referencePath: path }),
    ...(isRegularFile(item) ? [renameItem(path), deleteItem(path, 'menu.deleteFile')] : []),
  ];
}

function missingMenu({ dataset }: HTMLElement, path: string): readonly MenuEntry[] {
  const type = dataset['treeItem'] === 'directory' ? 'directory' : 'document';
  const labelKey = type === 'directory' ? 'menu.copyDirectoryPath' : 'menu.copyPath';
  return [
    ...(isFavoriteItem(type, path) ? [favoriteItem({ type, path }), null] : []),
    copyPathItem(path, labelKey),
  ];
}

function treeMenu(item: HTMLElement | null): readonly MenuEntry[] {
  const path = item?.dataset['treePath'] ?? '';
  if (!item) return [newDocumentItem({}), newFolderItem('')];
  if (item.dataset['treeMissing']) return missingMenu(item, path);
  return item.dataset['treeItem'] === 'directory'
    ? directoryMenu(item, path)
    : fileMenu(item, path);
}

export function handleFileTreeContextMenu(event: MouseEvent): void {
  event.preventDefault();
  const item = currentTreeItem(event.target);
  const { clientX: x, clientY: y } = event;
  showFileActionMenu(treeMenu(item), { x, y, owner: item ?? elements.fileTree });
}

export function handleDocumentTabsContextMenu(event: MouseEvent): void {
  const tab =
    event.target instanceof Element ? event.target.closest<HTMLElement>('.document-tab') : null;
  const { documentTabId: tabId, documentTabPath: path } = tab?.dataset ?? {};
  if (!tab || !tabId || !path) return;
  event.preventDefault();
  showFileActionMenu(
    [
      ...closingItems(tabId),
      null,
      ...(isMarkdownPath(path) ? [shareItem(path)] : []),
      copyPathItem(path),
      null,
      treeRowItem(path),
      fileManagerItem(path),
      systemItem(path),
    ],
    { x: event.clientX, y: event.clientY, owner: tab.querySelector('button') ?? tab },
  );
}

export function showCurrentDocumentActionsMenu(): void {
  const { currentFile: path } = state;
  if (!path) return;
  showMenuBelow(elements.documentActionsMore, [
    treeRowItem(path),
    fileManagerItem(path),
    null,
    githubItem(path),
    copyPathItem(path),
    systemItem(path),
  ]);
}
