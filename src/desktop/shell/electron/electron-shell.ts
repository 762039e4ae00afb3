import {
  app,
  autoUpdater,
  clipboard,
  dialog,
  ipcMain,
  Menu as NativeMenu,
  type MenuItemConstructorOptions,
  nativeTheme,
  powerMonitor,
  screen,
  shell as system,
  systemPreferences,
} from 'electron';
import files from 'original-fs';
import { createListeners } from '../listeners.js';
import { isMenu } from '../menus.js';
import { readOtherStart } from '../other-start.js';
import type {
  MacServices,
  MacUpdaterEvents,
  MenuItem,
  Shell,
  ShellEvents,
  WindowsServices,
} from '../types.js';
import { pageOf } from './page.js';
import { createElectronView, createElectronWindow, nativeWindow } from './window.js';

function nativeItem(item: MenuItem): MenuItemConstructorOptions {
  if (item === 'separator') return { type: 'separator' };
  return isMenu(item) ? { label: item.label, submenu: item.items.map(nativeItem) } : { ...item };
}

function macServices(): MacServices {
  const { on, tell } = createListeners<MacUpdaterEvents>();
  autoUpdater.on('update-not-available', () => tell('none'));
  autoUpdater.on('update-available', () => tell('available'));
  autoUpdater.on('update-downloaded', (_event, _notes, name, _date, url) =>
    tell('downloaded', name, url),
  );
  autoUpdater.on('error', (error) => tell('error', error));
  return {
    getDefault: (key) => systemPreferences.getUserDefault(key, 'boolean'),
    setDefault: (key, value) => systemPreferences.setUserDefault(key, 'boolean', value),
    scriptModeVariable: 'ELECTRON_RUN_AS_NODE',
    updater: {
      setFeed: (url) => autoUpdater.setFeedURL({ url }),
      check: () => autoUpdater.checkForUpdates(),
      quitAndInstall: () => autoUpdater.quitAndInstall(),
      on,
    },
  };
}

const windowsServices: WindowsServices = {
  writeShortcut: (file, options) => system.writeShortcutLink(file, 'create', { ...options }),
};

/** The real application shell. It only translates: nobody can run it where the project is built. */
export function createElectronShell(): Shell {
  const { on, tell } = createListeners<ShellEvents>();
  app.on('open-url', (event, url) => {
    event.preventDefault();
    tell('open-url', url);
  });
  // The arguments that the event itself brings are in another order, with additions.
  app.on('second-instance', (_event, _argv, _folder, data) => {
    const { argv, folder } = readOtherStart(data);
    tell('second-instance', argv, folder);
  });
  app.on('window-all-closed', () => tell('all-windows-closed'));
  app.on('activate', () => tell('activate'));
  void app.whenReady().then(() => {
    powerMonitor.on('lock-screen', () => tell('lock'));
    powerMonitor.on('unlock-screen', () => tell('unlock'));
    powerMonitor.on('suspend', () => tell('suspend'));
    powerMonitor.on('resume', () => tell('resume'));
  });

  return {
    packaged: app.isPackaged,
    version: app.getVersion(),
    systemVersion: process.getSystemVersion(),
    argv: process.argv,
    languages: () => app.getPreferredSystemLanguages(),
    locale: () => app.getLocale(),
    systemDark: () => nativeTheme.shouldUseDarkColors,
    path: (name) => app.getPath(name),
    setPath: (name, folder) => {
      // At the very first start it is not there yet, and would be refused.
      files.mkdirSync(folder, { recursive: true });
      app.setPath(name, folder);
    },
    lockInstance: () =>
      app.requestSingleInstanceLock({ argv: process.argv, folder: process.cwd() }),
    unlockInstance: () => app.releaseSingleInstanceLock(),
    registerScheme: (scheme, runner) =>
      runner
        ? app.setAsDefaultProtocolClient(scheme, runner.program, [...runner.args])
        : app.setAsDefaultProtocolClient(scheme),

    ready: () => app.whenReady(),
    on,
    quit: () => app.quit(),
    exit: (code) => app.exit(code),
    relaunch: (args) => app.relaunch({ args: [...args] }),
    onQuit: (mayQuit) =>
      void app.on('before-quit', (event) => {
        if (!mayQuit()) event.preventDefault();
      }),

    screens: () => screen.getAllDisplays().map(({ workArea }) => workArea),
    createWindow: createElectronWindow,
    createView: createElectronView,
    onRequest: (channel, answer) => {
      ipcMain.handle(channel, ({ sender }, payload: unknown) => answer(pageOf(sender), payload));
      return () => ipcMain.removeHandler(channel);
    },
    setMenu: (menus) =>
      NativeMenu.setApplicationMenu(NativeMenu.buildFromTemplate(menus.map(nativeItem))),

    messageBox: async ({ buttons, ...box }, over) => {
      const window = nativeWindow(over);
      // Windows would make large links of the buttons.
      const options = { ...box, buttons: [...buttons], noLink: true };
      const shown = window
        ? dialog.showMessageBox(window, options)
        : dialog.showMessageBox(options);
      return (await shown).response;
    },
    errorBox: async (title, text) => dialog.showErrorBox(title, text),
    chooseFolder: async (title, over) => {
      const window = nativeWindow(over);
      // macOS shows the message, other systems the title.
      const options: Electron.OpenDialogOptions = {
        title,
        message: title,
        properties: ['openDirectory'],
      };
      const shown = window
        ? dialog.showOpenDialog(window, options)
        : dialog.showOpenDialog(options);
      return (await shown).filePaths[0] ?? '';
    },
    chooseSaveFile: async ({ title, path, type }, over) => {
      const window = nativeWindow(over);
      const filters = [{ name: type.name, extensions: [type.extension] }];
      const options = { title, defaultPath: path, filters };
      const shown = window
        ? dialog.showSaveDialog(window, options)
        : dialog.showSaveDialog(options);
      return (await shown).filePath;
    },

    openExternal: (url) => system.openExternal(url),
    copyText: (text) => void clipboard.writeText(text),
    idleSeconds: () => powerMonitor.getSystemIdleTime(),
    screenLocked: (idleLimitSeconds) =>
      powerMonitor.getSystemIdleState(idleLimitSeconds) === 'locked',
    files,
    ...(process.platform === 'darwin' && {
      mac: macServices(),
      setAboutPanel: (texts) => app.setAboutPanelOptions(texts),
    }),
    ...(process.platform === 'win32' && { windows: windowsServices }),
  };
}
