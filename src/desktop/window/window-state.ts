import { saveDesktopWindowState, type StoredWindowState } from '../configuration/config.js';
import { writeConfig } from '../configuration/kept-config.js';
import { canBeHeld } from '../shell/reachable.js';
import type { Box, ShellWindow, WindowPlace } from '../shell/types.js';
import { liveMainWindow } from '../state.js';

export const DEFAULT_WINDOW_BOUNDS = { width: 1280, height: 860 };

/** Where the window opens. A place on a screen that is gone is forgotten, its size is not. */
export function windowOptionsFromDesktopState(
  windowState: StoredWindowState | undefined,
  screens: readonly Box[] = [],
): WindowPlace {
  const { x, y, ...size } = windowState?.bounds ?? { ...DEFAULT_WINDOW_BOUNDS };
  if (x === undefined || y === undefined) return size;
  const place = { x, y, ...size };
  return canBeHeld(place, screens) ? place : size;
}

export function restoreDesktopWindowState(
  window: ShellWindow,
  windowState: StoredWindowState | undefined,
): void {
  if (windowState?.isFullScreen) window.set({ fullScreen: true });
  else if (windowState?.isMaximized) window.set({ maximized: true });
}

/** The bounds are those to which the window returns, whatever it looks like now. */
export function windowStateFromWindow(window: ShellWindow): StoredWindowState {
  const { normalBounds, maximized, fullScreen } = window.state();
  return {
    bounds: normalBounds,
    isMaximized: maximized,
    ...(fullScreen && { isFullScreen: true }),
  };
}

/** Part of every quit, while the repository is open: the next start opens it again. */
export async function saveCurrentWindowState(): Promise<void> {
  const window = liveMainWindow();
  if (!window) return;
  const windowState = windowStateFromWindow(window);
  await writeConfig((now) => saveDesktopWindowState({ ...now, windowState }));
}
