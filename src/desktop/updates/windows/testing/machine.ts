import { win32 } from 'node:path';
import { confirmWindowsAppLaunch } from '../install-confirmation.js';
import type { InstallSystem } from '../install-system.js';
import type { InstanceLock } from '../install.js';

export const LOCAL_APP_DATA = 'C:\\Users\\Ann\\AppData\\Local';

/** How a version of the app behaves once it is started. */
export type AppBehaviour = 'works' | 'ends' | 'hangs';

/**
 * The files of a Windows machine, and apps that are a program and its code, both of one version. One
 * of them runs at a time, and nobody moves its folder meanwhile.
 */
export function useWindowsMachine() {
  const files = new Map<string, string>();
  const started: string[] = [];
  let running = '';
  const end = () => void (running = '');
  const read = (file: string) => files.get(win32.normalize(file)) ?? '';
  const write = (file: string, text: string) => void files.set(win32.normalize(file), text);
  const isIn = (folder: string) => (file: string) =>
    file === folder || file.startsWith(`${folder}\\`);
  const allIn = (folder: string) => [...files.keys()].filter(isIn(folder));
  const remove = (folder: string) => allIn(folder).forEach((file) => files.delete(file));
  const copy = (from: string, to: string) =>
    allIn(from).forEach((file) => write(to + file.slice(from.length), read(file)));
  /** The version of an app all of whose files are there; empty for any other folder. */
  const wholeVersion = (folder: string) => {
    const [version = ''] = read(`${folder}\\Corvane.exe`).split(' ');
    return version === read(`${folder}\\resources\\app.asar`) ? version : '';
  };

  const system: InstallSystem = {
    exists: (file) => allIn(file).length > 0,
    list: (folder) => {
      const names = allIn(folder).map((file) => file.slice(folder.length + 1).split('\\')[0] ?? '');
      return [...new Set(names)];
    },
    readText: read,
    writeText: async (file, text) => write(file, text),
    makeFolder: async () => undefined,
    copyFolder: async (from, to) => copy(from, to),
    async move(from, to) {
      if (allIn(from).length === 0) throw new Error(`ENOENT: ${from}`);
      if (isIn(from)(running) || (!files.has(to) && allIn(to).length > 0)) {
        throw new Error(`EPERM: ${from} -> ${to}`);
      }
      copy(from, to);
      remove(from);
    },
    remove: async (file) => remove(file),
    async start(program, args) {
      const [version, behaviour] = read(program).split(' ');
      started.push([version, ...args].join(' '));
      const isWhole = wholeVersion(win32.dirname(program)) !== '';
      const isSecond = running !== '';
      if (!isWhole || isSecond || behaviour === 'ends') {
        return { pid: 7, exitCode: () => (isWhole && isSecond ? 0 : 1) };
      }
      running = program;
      if (behaviour === 'works') {
        const localAppData = LOCAL_APP_DATA;
        await confirmWindowsAppLaunch({ args, localAppData, execPath: program, system });
      }
      return { pid: 7, exitCode: () => null };
    },
    stop: async () => end(),
    waitForExit: async () => true,
    wait: async () => undefined,
  };
  const lock: InstanceLock = { take: () => running === '', release: () => undefined };

  return {
    system,
    lock,
    started,
    /** Ends the app that runs. */
    end,
    writeApp(folder: string, version: string, behaviour: AppBehaviour = 'works') {
      write(`${folder}\\Corvane.exe`, `${version} ${behaviour}`);
      write(`${folder}\\resources\\app.asar`, version);
    },
    write,
    read,
    wholeVersion,
  };
}
