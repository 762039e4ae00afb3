import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { BUILD_INFO } from '../../../build-info.js';
import { startDetachedProcess } from '../../processes.js';
import { createListeners } from '../listeners.js';
import { findMenuItem } from '../menus.js';
import type { Menu, Page, Shell, ShellEvents, ShellView } from '../types.js';
import { type InstanceLock, lockInstance } from './instance-lock.js';
import { readKeys } from './keys.js';
import { startAfter } from './next-start.js';
import { askForPathInPage, askInPage } from './page-question.js';
import { createTargets } from './targets.js';
import { createTerminal, hasTerminal } from './terminal.js';
import { createBridgedView, createMissingView } from './view.js';
import { type ChromiumWindow, createChromiumWindow } from './window.js';

const MAX_END_MS = 3000;

/** Puts a text on the clipboard, which only a page can. */
const COPY_FUNCTION = `(text) => {
  const fill = (event) => {
    event.clipboardData.setData('text/plain', text);
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener('copy', fill, { capture: true, once: true });
  document.execCommand('copy');
}`;

function systemLanguages(): readonly string[] {
  const { LANGUAGE = '' } = process.env;
  return LANGUAGE.split(':').filter(Boolean);
}

interface ChromiumShellOptions {
  /** For tests: no screen is needed, and other programs may use the pages. */
  readonly headless: boolean;
}

interface ChromiumShell extends Shell {
  /** Starts Chromium before the first window asks for it; the lock has to be held. */
  readonly launch: () => void;
}

/** The app on Linux: its pages in windows of Chromium, its menu and dialogs in the terminal if it has one. */
export function createChromiumShell({ headless }: ChromiumShellOptions): ChromiumShell {
  const events = createListeners<ShellEvents>();
  const handlers = new Map<string, (from: Page, payload: unknown) => unknown>();
  const hideView = new WeakMap<ShellView, () => void>();
  const configFolder = process.env['XDG_CONFIG_HOME'] || path.join(os.homedir(), '.config');
  const paths = {
    appData: configFolder,
    userData: path.join(configFolder, 'corvane'),
    sessionData: path.join(configFolder, 'corvane'),
    documents: path.join(os.homedir(), 'Documents'),
  };
  let lock: InstanceLock | null = null;
  let menus: readonly Menu[] = [];
  let mayQuit = () => true;
  let isDark = false;
  let window: ChromiumWindow | null = null;
  let isEnding = false;
  let begin = () => {};
  /** When the app has its listeners: another start may come before. */
  const begun = new Promise<void>((resolve) => {
    begin = resolve;
  });

  const targets = createTargets({
    folder: () => paths.sessionData,
    headless,
    onNewWindow: (url) => window?.page.openWindow(url),
    // Without a window nobody could end the app, and every later start would end at its lock.
    onFailedStart: (reason) => {
      console.error(reason);
      process.exit(1);
    },
  });

  const terminal = createTerminal({
    input: process.stdin,
    output: process.stdout,
    menus: () => menus,
    chooseItem: (labels) => {
      const item = findMenuItem(menus, labels);
      if (item && 'click' in item) item.click();
      else if (item?.role === 'quit') shell.quit();
      else return false;
      return true;
    },
    press: (keys) => void window?.page.press(readKeys(keys)).catch(() => undefined),
  });

  // Shells tell nobody whom they give the terminal: it goes to who was started with "&", too, by "fg".
  const listen = () => terminal.listen(!process.stdin.isTTY || hasTerminal());
  listen();
  const look = setInterval(listen, 1000).unref();
  process.on('SIGTSTP', () => {
    // Ctrl+Z would stop the app before it has saved. The shell takes the terminal right after.
    terminal.listen(false);
    look.refresh();
  });

  const startNext = (command: readonly string[], folder?: string) => {
    startAfter(process.pid, command, folder).catch(console.error);
  };
  const askForPath = async (title: string, proposal?: string) => {
    const typed =
      (await terminal.askForPath(title, proposal)) ??
      (await askForPathInPage(window?.page, title, proposal));
    // People write their own folder as in a shell, which would have read it for them.
    return typed.replace(/^~(?=\/|$)/, () => os.homedir());
  };

  const shell: ChromiumShell = {
    launch: targets.launch,
    packaged: false,
    version: BUILD_INFO.version,
    systemVersion: os.release(),
    argv: process.argv,
    languages: systemLanguages,
    locale: () => new Intl.DateTimeFormat().resolvedOptions().locale,
    systemDark: () => isDark,
    path: (name) => paths[name],
    setPath: (name, folder) => void (paths[name] = folder),

    lockInstance: () => {
      const start = { argv: process.argv, folder: process.cwd() };
      lock ??= lockInstance(paths.userData, start, (other) => {
        // The app hears nothing more, but Chromium takes a second to end.
        if (isEnding) startNext(other.argv, other.folder);
        else void begun.then(() => events.tell('second-instance', other.argv, other.folder));
      });
      return lock.isHeld;
    },
    unlockInstance: () => {
      lock?.release();
      lock = null;
    },
    // Links come as arguments here.
    registerScheme: () => false,

    ready: async () => begin(),
    on: events.on,
    quit: () => {
      if (mayQuit()) shell.exit(0);
    },
    exit: (code) => {
      isEnding = true;
      const handedOver = lock?.handedOver.then((isHeard) => {
        if (!isHeard) startNext(process.argv, process.cwd());
      });
      const ended = Promise.allSettled([handedOver, targets.stop()]);
      void Promise.race([ended, wait(MAX_END_MS)]).then(() => {
        // Node takes a while to end, and nobody would hear of a start meanwhile.
        lock?.release();
        process.exit(code);
      });
    },
    relaunch: (args) => startNext([process.execPath, ...args, ...(headless ? ['--headless'] : [])]),
    onQuit: (decide) => void (mayQuit = decide),

    screens: () => [],
    createWindow: (options) => {
      const created = createChromiumWindow({
        options,
        browser: targets.browser,
        target: targets.open(options, () => created.vanish()),
        hideView: (view) => hideView.get(view)?.(),
        onDark: (dark) => void (isDark = dark),
      });
      created.on('closed', () => events.tell('all-windows-closed'));
      window = created;
      return created;
    },
    createView: ({ settingsBridge } = {}) => {
      if (!settingsBridge) return createMissingView();
      const view = createBridgedView({
        open: (onGone) =>
          targets.open(window?.state().bounds ?? { width: 980, height: 640 }, onGone),
        close: targets.close,
        activate: targets.activate,
        answer: (from, channel, payload) => handlers.get(channel)?.(from, payload),
      });
      hideView.set(view, view.hide);
      return view;
    },
    onRequest: (channel, answer) => {
      handlers.set(channel, answer);
      return () => void handlers.delete(channel);
    },
    setMenu: (next) => void (menus = next),

    messageBox: async (box) => (await terminal.messageBox(box)) ?? askInPage(window?.page, box),
    errorBox: async (title, text) => terminal.say(`${title}\n${text}`),
    chooseFolder: (title) => askForPath(title),
    chooseSaveFile: ({ title, path: proposal }) => askForPath(title, proposal),
    openExternal: async (url) => {
      await startDetachedProcess('xdg-open', [url]);
    },
    copyText: (text) => {
      const script = `(${COPY_FUNCTION})(${JSON.stringify(text)})`;
      window?.page.run(script).catch(() => undefined);
    },
    idleSeconds: () => 0,
    screenLocked: () => false,
    files: fs,
  };

  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => shell.quit());
  return shell;
}
