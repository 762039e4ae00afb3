import { createListeners } from '../listeners.js';
import type {
  Box,
  ShellView,
  ShellWindow,
  WindowEvent,
  WindowOptions,
  WindowState,
} from '../types.js';
import type { DevTools } from './devtools.js';
import { type ChromiumPage, createChromiumPage, type Target } from './page.js';
import type { BrowserBounds } from './protocol.js';

export interface ChromiumWindow extends ShellWindow {
  readonly page: ChromiumPage;
  /** Its user has closed it, or Chromium ended. */
  readonly vanish: () => void;
}

interface WindowSurroundings {
  readonly options: WindowOptions;
  readonly browser: () => Promise<DevTools>;
  readonly target: Promise<Target>;
  readonly hideView: (view: ShellView) => void;
  readonly onDark: (isDark: boolean) => void;
}

function boxOf({ left = 0, top = 0, width = 0, height = 0 }: BrowserBounds): Box {
  return { x: left, y: top, width, height };
}

/**
 * Chromium answers late and the program asks at once, so the window keeps the state that it heard of
 * last. Colours and progress have no place in Chromium.
 */
export function createChromiumWindow({
  options,
  browser,
  target,
  hideView,
  onDark,
}: WindowSurroundings): ChromiumWindow {
  const { x = 0, y = 0, width, height } = options;
  const events = createListeners<Record<WindowEvent, []>>();
  let isDestroyed = false;
  let isGone = false;
  let mayClose = () => true;
  let title = options.title;
  let state: WindowState = {
    bounds: { x, y, width, height },
    normalBounds: { x, y, width, height },
    content: { width, height },
    maximized: false,
    fullScreen: false,
    minimized: false,
    visible: true,
    focused: true,
  };

  const withWindow = async (
    use: (devTools: DevTools, windowId: number, bounds: BrowserBounds) => unknown,
  ) => {
    try {
      const [devTools, { targetId }] = await Promise.all([browser(), target]);
      const { windowId, bounds } = await devTools.send('Browser.getWindowForTarget', { targetId });
      await use(devTools, windowId, bounds);
    } catch {
      // The window went meanwhile.
    }
  };

  const noteBounds = () =>
    withWindow((_devTools, _windowId, browserBounds) => {
      const { windowState = 'normal' } = browserBounds;
      const bounds = boxOf(browserBounds);
      state = {
        ...state,
        bounds,
        ...(windowState === 'normal' && { normalBounds: bounds }),
        maximized: windowState === 'maximized',
        fullScreen: windowState === 'fullscreen',
        minimized: windowState === 'minimized',
      };
    });

  void noteBounds();

  const setWindowState = (windowState: NonNullable<BrowserBounds['windowState']>) =>
    withWindow(async (devTools, windowId, bounds) => {
      const set = (next: typeof windowState) =>
        devTools.send('Browser.setWindowBounds', { windowId, bounds: { windowState: next } });
      // From one special state into another Chromium only goes by the normal one.
      if (bounds.windowState !== 'normal') await set('normal');
      await set(windowState);
      await noteBounds();
    });

  const activate = () =>
    withWindow(async (devTools) => {
      const { targetId } = await target;
      await devTools.send('Target.activateTarget', { targetId });
    });

  const destroy = () => {
    if (isDestroyed) return;
    isDestroyed = true;
    page.leave();
    events.tell('closed');
  };

  const page = createChromiumPage({
    target: () => target,
    destroyed: () => isDestroyed || isGone,
    focus: () => void activate(),
    mayClose: () => mayClose(),
    onState: ({ focused, visible, dark, content }) => {
      if (isDestroyed) return;
      const before = state;
      state = { ...state, focused, visible, content };
      onDark(dark);
      void noteBounds();
      if (focused !== before.focused) events.tell(focused ? 'focus' : 'blur');
      if (visible !== before.visible) events.tell(visible ? 'show' : 'hide');
      const isResized =
        content.width !== before.content.width || content.height !== before.content.height;
      if (isResized) events.tell('resize');
    },
  });
  const showTitle = () =>
    void page.run(`document.title = ${JSON.stringify(title)}`).catch(() => undefined);
  page.onLoaded(showTitle);

  return {
    page,
    destroyed: () => isDestroyed,
    state: () => state,
    set: ({ title: nextTitle, maximized, fullScreen, minimized }) => {
      if (nextTitle !== undefined) {
        title = nextTitle;
        showTitle();
      }
      if (maximized) void setWindowState('maximized');
      if (fullScreen !== undefined) void setWindowState(fullScreen ? 'fullscreen' : 'normal');
      if (minimized !== undefined) void setWindowState(minimized ? 'minimized' : 'normal');
    },
    show: () => void activate(),
    focus: () => void activate(),
    destroy: () => {
      void withWindow(async (devTools) => {
        const { targetId } = await target;
        await devTools.send('Target.closeTarget', { targetId });
      });
      destroy();
    },
    // Chromium lays nothing over a page: a view is a window of its own.
    addView: (view) => view.page.focus(),
    removeView: hideView,
    on: events.on,
    onClose: (decide) => void (mayClose = decide),
    vanish: () => {
      if (isGone) return;
      isGone = true;
      page.leave();
      // The program may want to end in order; it destroys the window then.
      if (!isDestroyed && mayClose()) destroy();
    },
  };
}
