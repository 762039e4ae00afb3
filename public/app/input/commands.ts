// Keys and the desktop app's menu ask for commands; commands are carried out here.
import type { KeyPress } from '../../../src/types/keyboard.js';
import type { PlainCommand, ShortcutAction } from '../../../src/types/shortcut-action.js';
import { isTreeDocumentNewTabShortcut } from '../../document-tabs.js';
import { isKeyboardShortcutsHelpShortcut } from '../../keyboard-shortcuts.js';
import { shortcutActionFromKey, typesWithOption } from '../../shortcut-commands.js';
import {
  focusFileSearch,
  focusFileTree,
  showSidebarView,
  toggleDocumentOutline,
  toggleSidebar,
} from '../actions/arrange-panes.js';
import { changeMode } from '../actions/change-mode.js';
import { closeTab } from '../actions/close-tabs.js';
import { toggleCurrentDocumentFavorite } from '../actions/favorites.js';
import { navigateDocumentLocation } from '../actions/open-document.js';
import {
  copyCurrentPath,
  openCurrentGithub,
  openCurrentSource,
  revealCurrentFile,
} from '../actions/open-source.js';
import { copyCurrentShareLink } from '../actions/publishing/share-link.js';
import {
  activateDocumentTabAndLoad,
  moveActiveDocumentTabHistory,
  switchToAdjacentDocumentTab,
} from '../actions/switch-tabs.js';
import { chooseItemOfCommand, chooseMenuItem } from '../core/menu.js';
import { isPageCovered, isTextTarget } from '../core/page-cover.js';
import { state } from '../core/state.js';
import { openDocumentSearch } from '../document/find.js';
import { showCorvaneHelpDialog, showKeyboardShortcutsDialog } from '../frame/reference-dialogs.js';
import { currentTreeItem } from '../sidebar/tree-focus.js';

async function switchToDocumentTabAtIndex(index: number): Promise<void> {
  const tab = state.documentTabs.at(index);
  if (tab) await activateDocumentTabAndLoad(tab.id);
}

const PLAIN_COMMANDS: Readonly<Record<PlainCommand, () => unknown>> = {
  'previous-tab': () => switchToAdjacentDocumentTab(-1),
  'next-tab': () => switchToAdjacentDocumentTab(1),
  'history-back': () => moveActiveDocumentTabHistory(-1),
  'history-forward': () => moveActiveDocumentTabHistory(1),
  'toggle-sidebar': toggleSidebar,
  'toggle-document-outline': toggleDocumentOutline,
  'switch-last-tab': () => switchToDocumentTabAtIndex(-1),
  'close-current-tab': () => state.activeTabId && closeTab(state.activeTabId),
  'toggle-favorite': toggleCurrentDocumentFavorite,
  'focus-file-search': focusFileSearch,
  'focus-file-tree': focusFileTree,
  'find-in-document': openDocumentSearch,
  'copy-document-path': copyCurrentPath,
  'copy-document-share-link': copyCurrentShareLink,
  'open-document-github': openCurrentGithub,
  'open-document-source': openCurrentSource,
  'reveal-file-manager': revealCurrentFile,
  'show-keyboard-shortcuts': showKeyboardShortcutsDialog,
  'show-tessen-help': showCorvaneHelpDialog,
};

async function carryOut(action: ShortcutAction): Promise<void> {
  // What an open menu offers is meant for its item, and not for the shown document.
  if (chooseItemOfCommand(action.command)) return;
  if ('tab' in action) showSidebarView(action.tab);
  else if ('index' in action) await switchToDocumentTabAtIndex(action.index);
  else if ('mode' in action) changeMode(action.mode);
  // The desktop app may be newer than the page and know more.
  else await PLAIN_COMMANDS[action.command]?.();
}

/** What fails on the way has told the user already. */
export function runAppShortcut(action: ShortcutAction): void {
  carryOut(action).catch(() => undefined);
}

/** Opens the file that has the focus in the tree, or that the open menu is about. */
function openTreeFileInNewTab(event: KeyboardEvent): boolean {
  if (!isTreeDocumentNewTabShortcut(event)) return false;
  if (chooseMenuItem('open-new-tab')) return true;
  const item = currentTreeItem(event.target);
  const { treeItem, treePath: path, treeMissing } = item?.dataset ?? {};
  if (treeItem !== 'file' || !path || treeMissing) return false;
  void navigateDocumentLocation({ path }, { behavior: 'foreground' });
  return true;
}

function actionOf(press: KeyPress): ShortcutAction | null {
  return isKeyboardShortcutsHelpShortcut(press)
    ? { command: 'show-keyboard-shortcuts' }
    : shortcutActionFromKey(press);
}

/** Before anything else on the page sees a key: the editor has other uses for some of them. */
export function handleAppShortcutKeydown(event: KeyboardEvent): void {
  if (isPageCovered() || (typesWithOption(event) && isTextTarget(event.target))) return;
  const action = actionOf(event);
  if (!action && !openTreeFileInNewTab(event)) return;
  event.preventDefault();
  event.stopPropagation();
  if (action) runAppShortcut(action);
}
