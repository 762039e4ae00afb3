import fs from 'node:fs';
import path from 'node:path';
import { createListeners } from './listeners.js';
import { createMemoryPage, type MemoryPage } from './memory-page.js';
import {
  createMemoryView,
  createMemoryWindow,
  type MemoryView,
  type MemoryWindow,
} from './memory-window.js';
import { findMenuItem } from './menus.js';
import type {
  Box,
  MacUpdaterEvents,
  Menu,
  MessageBox,
  Page,
  SaveProposal,
  Shell,
  ShellEvents,
} from './types.js';

/** What the program asked of its shell: the name of the operation, then its arguments. */
export type Call = readonly [operation: string, ...args: unknown[]];

export type Note = (...call: Call) => void;

/** What the outside world answers. A test replaces what it cares about, at any time. */
export interface MemoryAnswers {
  languages: () => readonly string[];
  locale: () => string;
  systemDark: () => boolean;
  screens: () => readonly Box[];
  lockInstance: () => boolean;
  messageBox: (box: MessageBox) => number | Promise<number>;
  chooseFolder: () => string | Promise<string>;
  chooseSaveFile: (proposal: SaveProposal) => string | Promise<string>;
  load: (url: string, page: MemoryPage) => boolean | Promise<boolean>;
  run: (script: string, page: MemoryPage) => unknown;
  printPdf: () => Uint8Array | Promise<Uint8Array>;
  openExternal: (url: string) => void | Promise<void>;
  idleSeconds: () => number;
  screenLocked: () => boolean;
}

export interface MemoryShell extends Shell {
  /** In the order in which they came, from the shell, its windows and its pages. */
  readonly calls: readonly Call[];
  readonly answers: MemoryAnswers;
  readonly createdWindows: readonly MemoryWindow[];
  readonly createdViews: readonly MemoryView[];
  readonly menus: readonly Menu[];
  readonly tell: <Name extends keyof ShellEvents>(event: Name, ...args: ShellEvents[Name]) => void;
  readonly tellUpdater: <Name extends keyof MacUpdaterEvents>(
    event: Name,
    ...args: MacUpdaterEvents[Name]
  ) => void;
  /** Chooses an item by the labels on the way to it; answers false when it is not to be had. */
  choose(...labels: readonly string[]): boolean;
}

export interface MemoryShellOptions extends Partial<
  Pick<Shell, 'packaged' | 'version' | 'systemVersion' | 'argv'>
> {
  /** Holds the folders that `path` names. */
  readonly folder: string;
  /** Brings what only this system has. */
  readonly platform?: 'darwin' | 'win32';
}

/** A shell without a screen: it notes what it is asked and answers as the test says. */
export function createMemoryShell({
  folder,
  platform,
  packaged = false,
  version = '1.0.0',
  systemVersion = '14.5.0',
  argv = ['corvane'],
}: MemoryShellOptions): MemoryShell {
  const calls: Call[] = [];
  const note: Note = (...call) => void calls.push(call);
  const events = createListeners<ShellEvents>();
  const updaterEvents = createListeners<MacUpdaterEvents>();
  const handlers = new Map<string, (from: Page, payload: unknown) => unknown>();
  const createdWindows: MemoryWindow[] = [];
  const createdViews: MemoryView[] = [];
  const macDefaults = new Map<string, unknown>();
  const paths = {
    appData: folder,
    userData: path.join(folder, 'Corvane'),
    sessionData: path.join(folder, 'Corvane'),
    documents: path.join(folder, 'Documents'),
  };
  let menus: readonly Menu[] = [];
  let mayQuit = () => true;

  const answers: MemoryAnswers = {
    languages: () => ['en'],
    locale: () => 'en',
    systemDark: () => false,
    screens: () => [],
    lockInstance: () => true,
    messageBox: ({ cancelId = 0 }) => cancelId,
    chooseFolder: () => '',
    chooseSaveFile: () => '',
    load: () => true,
    run: () => undefined,
    printPdf: () => new Uint8Array(),
    openExternal: () => undefined,
    idleSeconds: () => 0,
    screenLocked: () => false,
  };

  const createPage = (isDestroyed: () => boolean) =>
    createMemoryPage({
      note,
      answers,
      isDestroyed,
      request: (from, channel, payload) => {
        const answer = handlers.get(channel);
        if (!answer) throw new Error(`Nobody answers "${channel}".`);
        return answer(from, payload);
      },
    });

  const shell: MemoryShell = {
    calls,
    answers,
    createdWindows,
    createdViews,
    get menus() {
      return menus;
    },
    tell: events.tell,
    tellUpdater: updaterEvents.tell,
    choose: (...labels) => {
      const item = findMenuItem(menus, labels);
      if (!item) return false;
      if ('click' in item) item.click();
      else if (item.role === 'quit') shell.quit();
      else note('menu', item.role);
      return true;
    },

    packaged,
    version,
    systemVersion,
    argv,
    languages: () => answers.languages(),
    locale: () => answers.locale(),
    systemDark: () => answers.systemDark(),
    path: (name) => paths[name],
    setPath: (name, place) => {
      note('setPath', name, place);
      paths[name] = place;
    },
    lockInstance: () => {
      note('lockInstance');
      return answers.lockInstance();
    },
    unlockInstance: () => note('unlockInstance'),
    registerScheme: (...scheme) => {
      note('registerScheme', ...scheme);
      return true;
    },

    ready: () => Promise.resolve(),
    on: events.on,
    quit: () => {
      note('quit');
      if (mayQuit()) note('exit', 0);
    },
    exit: (code) => note('exit', code),
    relaunch: (args) => note('relaunch', args),
    onQuit: (decide) => void (mayQuit = decide),

    screens: () => answers.screens(),
    createWindow: (options) => {
      note('createWindow', options);
      const window = createMemoryWindow(note, createPage, options);
      window.on('closed', () => {
        if (createdWindows.every((other) => other.destroyed())) events.tell('all-windows-closed');
      });
      createdWindows.push(window);
      return window;
    },
    createView: () => {
      note('createView');
      const view = createMemoryView(note, createPage);
      createdViews.push(view);
      return view;
    },
    onRequest: (channel, answer) => {
      handlers.set(channel, answer);
      return () => void handlers.delete(channel);
    },
    setMenu: (next) => {
      note('setMenu');
      menus = next;
    },

    messageBox: async (box) => {
      note('messageBox', box);
      return answers.messageBox(box);
    },
    errorBox: async (title, text) => note('errorBox', title, text),
    chooseFolder: async (title) => {
      note('chooseFolder', title);
      return answers.chooseFolder();
    },
    chooseSaveFile: async (proposal) => {
      note('chooseSaveFile', proposal);
      return answers.chooseSaveFile(proposal);
    },
    openExternal: async (url) => {
      note('openExternal', url);
      await answers.openExternal(url);
    },
    copyText: (text) => note('copyText', text),
    idleSeconds: () => answers.idleSeconds(),
    screenLocked: () => answers.screenLocked(),
    files: fs,

    ...(platform === 'darwin' && {
      setAboutPanel: (texts) => note('setAboutPanel', texts),
      mac: {
        getDefault: (key) => macDefaults.get(key),
        setDefault: (key, value) => {
          note('mac.setDefault', key, value);
          macDefaults.set(key, value);
        },
        scriptModeVariable: 'RUN_AS_SCRIPT',
        updater: {
          setFeed: (url) => note('updater.setFeed', url),
          check: () => note('updater.check'),
          quitAndInstall: () => note('updater.quitAndInstall'),
          on: updaterEvents.on,
        },
      },
    }),
    ...(platform === 'win32' && {
      windows: {
        writeShortcut: (file, shortcut) => {
          note('windows.writeShortcut', file, shortcut);
          return true;
        },
      },
    }),
  };
  return shell;
}
