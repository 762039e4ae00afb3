import { fileURLToPath } from 'node:url';
import { BrowserWindow, type BrowserWindowConstructorOptions, WebContentsView } from 'electron';
import type { ShellView, ShellWindow, WindowOptions } from '../types.js';
import { yieldDragRegions } from './drag-regions.js';
import { createElectronPage, ISOLATED_PAGE } from './page.js';

const SETTINGS_BRIDGE_FILE = fileURLToPath(new URL('settings-bridge.cjs', import.meta.url));

const nativeWindows = new WeakMap<ShellWindow, BrowserWindow>();
const nativeViews = new WeakMap<ShellView, WebContentsView>();

/** Of a window that dialogs shall belong to. */
export function nativeWindow(window: ShellWindow | undefined): BrowserWindow | undefined {
  return window && nativeWindows.get(window);
}

const FIXED: BrowserWindowConstructorOptions = {
  resizable: false,
  minimizable: false,
  maximizable: false,
  closable: false,
  frame: false,
  show: false,
  center: true,
};

function nativeOptions({
  background,
  minimum,
  macButtons,
  fixed,
  ...place
}: WindowOptions): BrowserWindowConstructorOptions {
  const isMac = process.platform === 'darwin';
  return {
    ...place,
    backgroundColor: background,
    ...(minimum && { minWidth: minimum.width, minHeight: minimum.height }),
    ...(isMac && macButtons && { titleBarStyle: 'hiddenInset', trafficLightPosition: macButtons }),
    ...(fixed && FIXED),
    webPreferences: ISOLATED_PAGE,
  };
}

export function createElectronWindow(options: WindowOptions): ShellWindow {
  const native = new BrowserWindow(nativeOptions(options));
  const events: NodeJS.EventEmitter = native;
  // The title is the program's, not the page's.
  native.on('page-title-updated', (event) => event.preventDefault());

  const cover = new Set<ShellView>();
  const dragRegions = yieldDragRegions(native.webContents, () => cover.size > 0);

  const window: ShellWindow = {
    page: createElectronPage(native.webContents),
    destroyed: () => native.isDestroyed(),
    state: () => {
      const [width = 0, height = 0] = native.getContentSize();
      return {
        bounds: native.getBounds(),
        normalBounds: native.getNormalBounds(),
        content: { width, height },
        maximized: native.isMaximized(),
        fullScreen: native.isFullScreen(),
        minimized: native.isMinimized(),
        visible: native.isVisible(),
        focused: native.isFocused(),
      };
    },
    set: ({ title, background, maximized, fullScreen, minimized, progress }) => {
      if (title !== undefined) native.setTitle(title);
      if (background !== undefined) native.setBackgroundColor(background);
      if (maximized) native.maximize();
      if (fullScreen !== undefined) native.setFullScreen(fullScreen);
      if (minimized === true) native.minimize();
      if (minimized === false) native.restore();
      if (progress !== undefined) native.setProgressBar(progress ?? -1);
    },
    show: () => native.show(),
    focus: () => native.focus(),
    destroy: () => native.destroy(),
    addView: (view) => {
      const nativeView = nativeViews.get(view);
      if (!nativeView) return;
      native.contentView.addChildView(nativeView);
      cover.add(view);
      dragRegions.update();
    },
    removeView: (view) => {
      const nativeView = nativeViews.get(view);
      if (!nativeView) return;
      cover.delete(view);
      dragRegions.update();
      native.contentView.removeChildView(nativeView);
    },
    on: (event, listener) => {
      events.on(event, listener);
      return () => void events.off(event, listener);
    },
    onClose: (mayClose) => {
      const decide = (event: { preventDefault(): void }) => {
        if (!mayClose()) event.preventDefault();
      };
      native.on('close', decide);
      // Windows that shuts down or logs off closes no window, and nobody else hears of it.
      native.on('query-session-end', decide);
    },
  };
  nativeWindows.set(window, native);
  return window;
}

export function createElectronView({
  settingsBridge,
}: {
  readonly settingsBridge?: true;
} = {}): ShellView {
  const preload = settingsBridge && { preload: SETTINGS_BRIDGE_FILE };
  const native = new WebContentsView({ webPreferences: { ...ISOLATED_PAGE, ...preload } });
  // The view itself forgets it as soon as it is closed.
  const { webContents } = native;
  const view: ShellView = {
    page: createElectronPage(webContents),
    setBounds: (box) => native.setBounds(box),
    close: () => {
      if (!webContents.isDestroyed()) webContents.close({ waitForBeforeUnload: false });
    },
  };
  nativeViews.set(view, native);
  return view;
}
