import type { WebContents, WebPreferences } from 'electron';
import { reloadAfterCrash } from '../crashed-page.js';
import { nextPaint } from '../next-paint.js';
import type { Page } from '../types.js';
import { limitPermissions } from './permissions.js';

/** What every page of the app is kept to. */
export const ISOLATED_PAGE: WebPreferences = {
  contextIsolation: true,
  nodeIntegration: false,
  sandbox: true,
  webviewTag: false,
  // The editor has none, and on Windows its dictionaries would be fetched from elsewhere.
  spellcheck: false,
};

const pages = new WeakMap<WebContents, Page>();

/** The page that sent a request. */
export function pageOf(contents: WebContents): Page {
  return pages.get(contents) ?? createElectronPage(contents);
}

export function createElectronPage(contents: WebContents): Page {
  limitPermissions(contents.session);
  contents.setWindowOpenHandler(() => ({ action: 'deny' }));
  // A page with unsaved text has no say in its moves, not even in the addresses by which it asks the
  // program for something: these come to `onNavigate` only afterwards.
  contents.on('will-prevent-unload', (event) => event.preventDefault());
  const reload = () => contents.isDestroyed() || contents.reload();
  contents.on('render-process-gone', reloadAfterCrash(reload));

  // The page itself would hold it back for as long as anything in it loads, a shown HTML file included.
  const run = async (script: string): Promise<unknown> =>
    contents.mainFrame.executeJavaScript(script, true);
  const page: Page = {
    url: () => contents.getURL(),
    destroyed: () => contents.isDestroyed(),
    focus: () => contents.focus(),
    load: async (url) => {
      try {
        await contents.loadURL(url);
        // No key or button of the mouse shall lead back to a page that the program has left.
        contents.navigationHistory.clear();
        return true;
      } catch {
        return false;
      }
    },
    run,
    nextPaint: () => nextPaint(run),
    printPdf: () =>
      contents.printToPDF({ pageSize: 'A4', printBackground: true, preferCSSPageSize: true }),
    push: (channel, payload) => contents.send(channel, payload),
    onLoaded: (listener) => {
      contents.on('did-finish-load', listener);
      return () => void contents.off('did-finish-load', listener);
    },
    onNavigate: (mayGo) => {
      contents.on('will-navigate', (event) => {
        if (!mayGo(event.url)) event.preventDefault();
      });
      contents.on('will-redirect', (event) => {
        if (event.isMainFrame && !mayGo(event.url)) event.preventDefault();
      });
    },
    onOpenWindow: (listener) =>
      contents.setWindowOpenHandler(({ url }) => {
        listener(url);
        return { action: 'deny' };
      }),
    onKey: (taken) =>
      void contents.on('before-input-event', (event, { type, ...input }) => {
        if (taken({ ...input, type: type === 'keyUp' ? 'keyUp' : 'keyDown' })) {
          event.preventDefault();
        }
      }),
  };
  pages.set(contents, page);
  return page;
}
