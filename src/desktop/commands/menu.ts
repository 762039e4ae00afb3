import type { MessageName } from '../../../public/i18n.js';
import { type Shortcut, SHORTCUTS } from '../../../public/shortcut-commands.js';
import { BUILD_INFO } from '../../build-info.js';
import { showRepositoryPanel } from '../repository/panel-actions.js';
import { closeCurrentRepository } from '../repository/workspace.js';
import type { Menu, MenuCommand, MenuItem, MenuRole, MenuRoleItem } from '../shell/types.js';
import { isWorkbenchActive, state } from '../state.js';
import { APP_NAME, desktopText } from '../texts/current-text.js';
import type { ApplicationMessageKey } from '../texts/translators.js';
import { reloadMainPage } from './navigation.js';
import { exportCurrentDocumentPdf } from './pdf-export.js';
import { sendShortcutToRenderer, showSettingsAndHelpCenter } from './shortcut-routing.js';

interface CommandOptions {
  readonly shortcut?: Shortcut;
  readonly enabled?: boolean;
}

type MenuText = MessageName<ApplicationMessageKey, 'menu.'>;

function label(key: MenuText): string {
  return desktopText(`menu.${key}`, { app: APP_NAME });
}

function role(key: MenuText, name: MenuRole): MenuRoleItem {
  return { label: label(key), role: name };
}

function acceleratorOf({ keys }: Shortcut): string {
  // On macOS Option with a digit may type a character, and the menu would catch it first.
  if (state.shell.mac && keys.startsWith('Option+')) return '';
  return keys.replace('Command', 'CmdOrCtrl').replace('Option', 'Alt');
}

function command(
  key: MenuText,
  run: () => Promise<unknown> | undefined,
  { shortcut, enabled = true }: CommandOptions = {},
): MenuCommand {
  const text = label(key);
  const click = () => {
    run()?.catch((error: unknown) => console.error(`"${text}" failed`, error));
  };
  const accelerator = shortcut && acceleratorOf(shortcut);
  return { label: text, enabled, click, ...(accelerator && { accelerator }) };
}

/** Something that the page does to the shown document or around it. */
function pageCommand(key: MenuText, shortcut: Required<Shortcut>): MenuCommand {
  return command(key, () => sendShortcutToRenderer(shortcut.action), {
    enabled: isWorkbenchActive(),
    shortcut,
  });
}

const settings = () =>
  command('settings', () => showSettingsAndHelpCenter('general'), {
    shortcut: SHORTCUTS.openSettings,
  });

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
        shortcut: SHORTCUTS.openRepository,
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
      pageCommand('findDocument', SHORTCUTS.findDocument),
    ],
  };
}

function viewMenu(isMac: boolean): Menu {
  return {
    label: label('view'),
    items: [
      pageCommand('toggleSidebar', SHORTCUTS.toggleSidebar),
      {
        label: label('sidebarViews'),
        items: [
          pageCommand('sidebarAll', SHORTCUTS.showAllView),
          pageCommand('sidebarFavorites', SHORTCUTS.showFavoritesView),
          pageCommand('sidebarSync', SHORTCUTS.showSyncView),
        ],
      },
      pageCommand('toggleOutline', SHORTCUTS.toggleOutline),
      'separator',
      pageCommand('preview', SHORTCUTS.preview),
      pageCommand('source', SHORTCUTS.source),
      pageCommand('live', SHORTCUTS.live),
      'separator',
      {
        label: label('tabs'),
        items: [
          pageCommand('previousTab', isMac ? SHORTCUTS.previousTab : SHORTCUTS.previousTabWindows),
          pageCommand('nextTab', isMac ? SHORTCUTS.nextTab : SHORTCUTS.nextTabWindows),
          'separator',
          pageCommand('closeTab', SHORTCUTS.closeTab),
        ],
      },
      'separator',
      ...(BUILD_INFO.dev
        ? ([
            command('reload', reloadMainPage, { shortcut: { keys: 'Command+R' } }),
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
