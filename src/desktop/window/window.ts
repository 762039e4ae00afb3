import { desktopPageBackgroundColor } from '../pages/start-pages.js';
import {
  hideRepositoryTransitionView,
  resizeRepositoryTransitionView,
} from '../pages/transition-view.js';
import type { ShellWindow } from '../shell/types.js';
import { quitAfterClosingServer } from '../shutdown.js';
import { liveMainWindow, state } from '../state.js';
import { APP_NAME } from '../texts/current-text.js';
import { restoreDesktopWindowState, windowOptionsFromDesktopState } from './window-state.js';

const MINIMUM_SIZE = { width: 980, height: 640 };
const MAC_BUTTONS = { x: 12, y: 13 };

export function createMainWindow(): ShellWindow {
  const { shell, desktopRepositoryState } = state;
  const { windowState, preferences } = desktopRepositoryState;
  const window = shell.createWindow({
    ...windowOptionsFromDesktopState(windowState, shell.screens()),
    minimum: MINIMUM_SIZE,
    title: APP_NAME,
    background: desktopPageBackgroundColor(preferences, { systemDark: shell.systemDark() }),
    macButtons: MAC_BUTTONS,
  });
  state.mainWindow = window;
  restoreDesktopWindowState(window, windowState);
  state.equipMainWindow(window);
  window.page.onLoaded(() => {
    state.isRepositoryPanelOpen = false;
  });
  window.on('focus', () => void state.updateCheckScheduler?.onActivate());
  window.onClose(() => {
    void quitAfterClosingServer();
    return false;
  });
  window.on('resize', resizeRepositoryTransitionView);
  window.on('closed', () => {
    hideRepositoryTransitionView();
    state.settingsCenter?.destroy();
    state.settingsCenter = null;
    state.mainWindow = null;
  });
  return window;
}

export function ensureMainWindow(): ShellWindow {
  return liveMainWindow() ?? createMainWindow();
}

export function focusMainWindow(): void {
  const window = liveMainWindow();
  if (window?.state().minimized) window.set({ minimized: false });
  window?.show();
  window?.focus();
}
