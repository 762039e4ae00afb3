import type { RepositoryPanelAction, ShortcutAction } from '../../types/shortcut-action.js';
import { sendRendererEvent } from '../pages/page-events.js';
import { showRepositoryPanel } from '../repository/panel-actions.js';
import { adjacentRepository, repositoryAtIndex } from '../repository/repository-navigation.js';
import { desktopRepositoryPanelShortcutFromInput } from '../repository/repository-panel.js';
import { openKnownRepository } from '../repository/workspace.js';
import type { KeyInput, Page, ShellWindow } from '../shell/types.js';
import { isWorkbenchActive, liveMainWindow, state } from '../state.js';
import {
  desktopRepositoryShortcutFromInput,
  type DesktopRepositoryAction,
  type DesktopShellAction,
  desktopShellShortcutFromInput,
  desktopShortcutActionFromInput,
} from './shortcuts.js';

/** Answers whether the page carries it out. */
export function sendShortcutToRenderer(
  action: ShortcutAction | RepositoryPanelAction,
): Promise<boolean> {
  return sendRendererEvent('tessen-desktop-shortcut', action);
}

/** Answers false while there is no window for them. */
export async function showSettingsAndHelpCenter(section = 'general'): Promise<boolean> {
  const { settingsCenter } = state;
  if (!settingsCenter || !liveMainWindow()) return false;
  await settingsCenter.show(section);
  if (settingsCenter.page) installSettingsViewShortcutBridge(settingsCenter.page);
  state.rebuildMenu();
  return true;
}

export async function runDesktopShellShortcut(
  action: DesktopShellAction,
  window: ShellWindow,
): Promise<void> {
  switch (action.command) {
    case 'close-settings':
      state.settingsCenter?.hide();
      break;
    case 'show-settings':
      await showSettingsAndHelpCenter(action.section);
      break;
    case 'minimize-window':
      window.set({ minimized: true });
      break;
    case 'toggle-full-screen':
      window.set({ fullScreen: !window.state().fullScreen });
      break;
  }
}

function repositoryFor(action: DesktopRepositoryAction): string {
  const { openRepoRoots } = state.desktopRepositoryState;
  if ('index' in action) return repositoryAtIndex(openRepoRoots, action.index);
  const direction = action.command === 'previous-repository' ? -1 : 1;
  return adjacentRepository(openRepoRoots, state.activeServer?.repositoryRoot ?? '', direction);
}

export async function runDesktopRepositoryShortcut(action: DesktopRepositoryAction): Promise<void> {
  if (state.isRepositoryTransitioning) return;
  if (action.command === 'show-repository-panel') {
    await showRepositoryPanel();
    return;
  }
  const root = repositoryFor(action);
  if (root && root !== state.activeServer?.repositoryRoot) await openKnownRepository(root);
}

function report(error: unknown): void {
  console.error('Could not carry out a shortcut', error);
}

/** Runs what the app does itself, whichever of its pages has the keyboard; answers whether it did. */
function takeDesktopShortcut(input: KeyInput, window: ShellWindow): boolean {
  const isPanelOpen = state.isRepositoryPanelOpen;
  const shellAction = desktopShellShortcutFromInput(input, {
    isPanelOpen,
    isSettingsVisible: state.settingsCenter?.visible ?? false,
    isMac: state.shell.mac !== undefined,
  });
  if (shellAction) {
    runDesktopShellShortcut(shellAction, window).catch(report);
    return true;
  }
  const panelAction = desktopRepositoryPanelShortcutFromInput(input, { open: isPanelOpen });
  if (panelAction) {
    void sendShortcutToRenderer(panelAction);
    return true;
  }
  const repositoryAction = desktopRepositoryShortcutFromInput(input, { isPanelOpen });
  if (repositoryAction) runDesktopRepositoryShortcut(repositoryAction).catch(report);
  return repositoryAction !== null;
}

export function installDesktopShortcutBridge(window: ShellWindow): void {
  window.page.onKey((input) => {
    if (takeDesktopShortcut(input, window)) return true;
    const action = isWorkbenchActive() ? desktopShortcutActionFromInput(input) : null;
    if (action) void sendShortcutToRenderer(action);
    return action !== null;
  });
}

/** Keys that are meant for the document do nothing over the settings. */
export function installSettingsViewShortcutBridge(page: Page): void {
  if (state.settingsBridges.has(page)) return;
  state.settingsBridges.add(page);
  page.onKey((input) => {
    const window = liveMainWindow();
    return (
      (window !== null && takeDesktopShortcut(input, window)) ||
      desktopShortcutActionFromInput(input) !== null
    );
  });
}
