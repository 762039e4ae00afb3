import type { SidebarFavorite } from '../../../src/types/favorites.js';
// The items of the menus, each made for what it acts on.
import { closeDocumentTabsToRight, closeOtherDocumentTabs } from '../../document-tabs.js';
import { SHORTCUTS } from '../../shortcut-commands.js';
import type { WorkbenchMessageKey } from '../../workbench-locales.js';
import { applyDocumentTabClosure, closeTab } from '../actions/close-tabs.js';
import { toggleFavoriteItem } from '../actions/favorites.js';
import {
  type NewEntryPlace,
  promptNewDocument,
  promptNewFolder,
} from '../actions/files/create-entry.js';
import { promptDeletePath } from '../actions/files/delete-path.js';
import { promptRenameFile } from '../actions/files/rename-file.js';
import { navigateDocumentLocation } from '../actions/open-document.js';
import {
  copyPathValue,
  githubUrlOf,
  openGithubUrl,
  openPathWithSystem,
  revealPathInFinder,
} from '../actions/open-source.js';
import { copyShareLinkForPath } from '../actions/publishing/share-link.js';
import { revealFileInTree } from '../actions/reveal-in-tree.js';
import { canEditCurrentRepo } from '../core/edit-right.js';
import { isFavoriteItem } from '../core/favorites.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import type { MenuItem } from '../core/state/frame.js';
import { isMacPlatform } from '../core/tooltips.js';
import { currentTabStrip } from '../tabs/tab-state.js';

function revealInFileManagerLabel(): string {
  if (isMacPlatform()) return t('action.revealFinder');
  const isWindows = navigator.platform.includes('Win');
  return t(isWindows ? 'action.revealExplorer' : 'action.revealFileManager');
}

export function favoriteItem({ type, path }: SidebarFavorite): MenuItem {
  const checked = isFavoriteItem(type, path);
  return {
    id: 'toggle-favorite',
    label: t(checked ? 'action.removeFavorite' : 'action.addFavorite'),
    shortcuts: [SHORTCUTS.toggleFavorite],
    checked,
    run: () => toggleFavoriteItem({ type, path }),
  };
}

export function newDocumentItem(place: NewEntryPlace): MenuItem {
  return {
    id: 'new-document',
    label: t(place.referencePath ? 'menu.newDocumentSameLocation' : 'menu.newDocumentHere'),
    disabled: !canEditCurrentRepo(),
    run: () => promptNewDocument(place),
  };
}

export function newFolderItem(directoryPath: string): MenuItem {
  return {
    id: 'new-folder',
    label: t('menu.newFolderHere'),
    disabled: !canEditCurrentRepo(),
    run: () => promptNewFolder({ directoryPath }),
  };
}

export function renameItem(path: string): MenuItem {
  return {
    id: 'rename-file',
    label: t('menu.renameFile'),
    shortcuts: [{ keys: 'F2' }],
    disabled: !canEditCurrentRepo(),
    run: () => promptRenameFile(path),
  };
}

export function deleteItem(
  path: string,
  labelKey: 'menu.deleteFile' | 'menu.deleteFolder',
): MenuItem {
  return {
    id: 'delete-path',
    label: t(labelKey),
    disabled: !canEditCurrentRepo(),
    run: () => promptDeletePath(path),
  };
}

export function shareItem(path: string): MenuItem {
  return {
    id: 'copy-share',
    label: t('action.copyShareLink'),
    shortcuts: [SHORTCUTS.copyShareLink],
    run: () => copyShareLinkForPath(path),
  };
}

export function copyPathItem(
  path: string,
  labelKey: WorkbenchMessageKey = 'menu.copyPath',
): MenuItem {
  return {
    id: 'copy-path',
    label: t(labelKey),
    shortcuts: [SHORTCUTS.copyDocumentPath],
    run: () => copyPathValue(path),
  };
}

export function newTabItem(path: string): MenuItem {
  return {
    id: 'open-new-tab',
    label: t('menu.openNewTab'),
    shortcuts: [{ keys: 'Command+Click' }, SHORTCUTS.activeTab],
    run: () => navigateDocumentLocation({ path }, { behavior: 'foreground' }),
  };
}

export function githubItem(path: string): MenuItem {
  const githubUrl = githubUrlOf(path);
  return {
    id: 'open-github',
    label: t('menu.openGitHub'),
    shortcuts: [SHORTCUTS.openGitHub],
    disabled: !githubUrl,
    run: () => openGithubUrl(githubUrl),
  };
}

export function fileManagerItem(path: string): MenuItem {
  return {
    id: 'reveal-finder',
    label: revealInFileManagerLabel(),
    shortcuts: [SHORTCUTS.revealFile],
    disabled: !canEditCurrentRepo(),
    run: () => revealPathInFinder(path),
  };
}

export function systemItem(path: string): MenuItem {
  return {
    id: 'open-system',
    label: t('menu.openSystem'),
    shortcuts: [SHORTCUTS.openSource],
    disabled: !canEditCurrentRepo(),
    run: () => openPathWithSystem(path),
  };
}

export function treeRowItem(path: string): MenuItem {
  return { id: 'reveal-tree', label: t('menu.revealTree'), run: () => revealFileInTree(path) };
}

/** The four ways in which a tab's menu closes tabs. */
export function closingItems(tabId: string): readonly MenuItem[] {
  const targetTabId = tabId;
  const strip = { ...currentTabStrip(), targetTabId };
  const position = state.documentTabs.findIndex(({ id }) => id === tabId);
  return [
    {
      id: 'close-tab',
      label: t('menu.close'),
      shortcuts: [SHORTCUTS.closeTab],
      run: () => closeTab(tabId),
    },
    {
      id: 'close-others',
      label: t('menu.closeOthers'),
      disabled: state.documentTabs.length < 2,
      run: () => applyDocumentTabClosure(() => closeOtherDocumentTabs(strip)),
    },
    {
      id: 'close-right',
      label: t('menu.closeRight'),
      disabled: position < 0 || position === state.documentTabs.length - 1,
      run: () => applyDocumentTabClosure(() => closeDocumentTabsToRight(strip)),
    },
    {
      id: 'close-all',
      label: t('menu.closeAll'),
      run: () =>
        applyDocumentTabClosure(() => ({
          tabs: [],
          activeTabId: '',
          openedTabId: '',
          location: null,
        })),
    },
  ];
}
