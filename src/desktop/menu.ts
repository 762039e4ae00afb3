import type { MessageName } from '../../public/i18n.js';
import type { ShortcutAction } from '../types/shortcut-action.js';
import type { ApplicationMessageKey } from './main-localization.js';
import { reloadMainPage } from './navigation.js';
import { showRepositoryPanel } from './panel-actions.js';
import { exportCurrentDocumentPdf } from './pdf-export.js';
import type { Menu, MenuCommand, MenuItem, MenuRole, MenuRoleItem } from './shell/types.js';
import { sendShortcutToRenderer, showSettingsAndHelpCenter } from './shortcut-routing.js';
import { isWorkbenchActive, state } from './state.js';
import { APP_NAME, desktopText } from './text.js';
import { closeCurrentRepository } from './workspace.js';
import { BUILD_INFO } from '../build-info.js';

interface CommandOptions {
  readonly accelerator?: string;
  readonly enabled?: boolean;
}

type MenuText = MessageName<ApplicationMessageKey, 'menu.'>;

function label(key: MenuText): string {
  return desktopText(`menu.${key}`, { app: APP_NAME });
}

function role(key: MenuText, name: MenuRole): MenuRoleItem {
  return { label: label(key), role: name };
}

function command(
  key: MenuText,
  run: () => Promise<unknown> | undefined,
  { accelerator, enabled = true }: CommandOptions = {},
): MenuCommand {
  const text = label(key);
  const click = () => {
    run()?.catch((error: unknown) => console.error(`"${text}" failed`, error));
  };
  return { label: text, enabled, click, ...(accelerator && { accelerator }) };
}

/** Something that the page does to the shown document or around it. */
function pageCommand(key: MenuText, action: ShortcutAction, accelerator?: string): MenuCommand {
  return command(key, () => sendShortcutToRenderer(action), {
    enabled: isWorkbenchActive(),
    ...(accelerator && { accelerator }),
  });
}

const settings = () =>
  command('settings', () => showSettingsAndHelpCenter('general'), { accelerator: 'CmdOrCtrl+,' });

const checkForUpdates = (): readonly MenuItem[] =>
  state.updatesEnabled
    ? [command('checkUpdates', () => state.updateCheckScheduler?.checkManually())]
    : [];

function macAppMenu(): Menu {
  return {
    label: APP_NAME,
    items: [
      role('about', 'about'),
      ...checkForUpdates(),
      settings(),
      'separator',
      role('hide', 'hide'),
      role('hideOthers', 'hideOthers'),
      role('showAll', 'unhide'),
      'separator',
      role('quit', 'quit'),
    ],
  };
}

function fileMenu(isMac: boolean): Menu {
  const enabled = isWorkbenchActive();
  return {
    label: label('file'),
    items: [
      command('repositories', showRepositoryPanel, {
        accelerator: 'CmdOrCtrl+O',
        enabled: !state.isRepositoryTransitioning,
      }),
      'separator',
      command('exportPdf', exportCurrentDocumentPdf, { enabled }),
      'separator',
      command('removeRepository', closeCurrentRepository, { enabled }),
      ...(isMac
        ? []
        : (['separator', settings(), ...checkForUpdates(), role('quit', 'quit')] as const)),
    ],
  };
}

function editMenu(): Menu {
  return {
    label: label('edit'),
    items: [
      role('undo', 'undo'),
      role('redo', 'redo'),
      'separator',
      role('cut', 'cut'),
      role('copy', 'copy'),
      role('paste', 'paste'),
      'separator',
      role('selectAll', 'selectAll'),
      'separator',
      pageCommand('findDocument', { command: 'find-in-document' }, 'CmdOrCtrl+F'),
    ],
  };
}

function viewMenu(isMac: boolean): Menu {
  // On macOS Option with a digit may type a character, and the menu would catch it first.
  const sidebarKey = (digit: number) => (isMac ? undefined : `Alt+${digit}`);
  const sidebarView = (key: MenuText, tab: 'all' | 'favorites' | 'sync', digit: number) =>
    pageCommand(key, { command: 'switch-sidebar-tab', tab }, sidebarKey(digit));
  return {
    label: label('view'),
    items: [
      pageCommand('toggleSidebar', { command: 'toggle-sidebar' }, 'CmdOrCtrl+B'),
      {
        label: label('sidebarViews'),
        items: [
          sidebarView('sidebarAll', 'all', 1),
          sidebarView('sidebarFavorites', 'favorites', 2),
          sidebarView('sidebarSync', 'sync', 3),
        ],
      },
      pageCommand('toggleOutline', { command: 'toggle-document-outline' }, 'CmdOrCtrl+Shift+B'),
      'separator',
      pageCommand('preview', { command: 'set-mode', mode: 'preview' }, 'CmdOrCtrl+P'),
      pageCommand('source', { command: 'set-mode', mode: 'source' }, 'CmdOrCtrl+S'),
      pageCommand('live', { command: 'set-mode', mode: 'live' }, 'CmdOrCtrl+L'),
      'separator',
      {
        label: label('tabs'),
        items: [
          pageCommand(
            'previousTab',
            { command: 'previous-tab' },
            isMac ? 'Cmd+Shift+[' : 'Ctrl+Shift+Tab',
          ),
          pageCommand('nextTab', { command: 'next-tab' }, isMac ? 'Cmd+Shift+]' : 'Ctrl+Tab'),
          'separator',
          pageCommand('closeTab', { command: 'close-current-tab' }, 'CmdOrCtrl+W'),
        ],
      },
      'separator',
      ...(BUILD_INFO.dev
        ? ([
            command('reload', reloadMainPage, { accelerator: 'CmdOrCtrl+R' }),
            'separator',
          ] as const)
        : []),
      role('actualSize', 'resetZoom'),
      role('zoomIn', 'zoomIn'),
      role('zoomOut', 'zoomOut'),
    ],
  };
}

/** Builds the whole menu for the language and the state of now. */
export function installMenu(): void {
  const isMac = state.shell.mac !== undefined;
  state.shell.setMenu([
    ...(isMac ? [macAppMenu()] : []),
    fileMenu(isMac),
    editMenu(),
    viewMenu(isMac),
    {
      label: label('help'),
      items: [command('corvaneHelp', () => showSettingsAndHelpCenter('help'))],
    },
  ]);
}
