import { win32 } from 'node:path';
import type { Environment } from '../../../environment.js';
import { corvaneEnvironmentValue } from '../../../environment.js';

export const WINDOWS_EXECUTABLE = 'Corvane.exe';
export const WINDOWS_INSTALL_STATE = 'install-state.json';

/** An installation of the app under one of its names, in its one fixed place. */
export interface WindowsInstallation {
  readonly name: string;
  readonly installParent: string;
  readonly installRoot: string;
  readonly executable: string;
  /** Names the version that has started. Beside the app's folder, so that it outlives a replacement. */
  readonly stateFile: string;
  /** The same of a version that has never started: it comes with it, and moves out at the first start. */
  readonly untriedStateFile: string;
  readonly shortcut: string;
}

interface WindowsAppPaths extends WindowsInstallation {
  /** Left by earlier names of the app, the previous one first. */
  readonly legacyInstallations: readonly WindowsInstallation[];
}

export interface WindowsAppData {
  readonly localAppData: string;
  readonly roamingAppData?: string;
}

function inferRoamingAppData(localAppData: string): string {
  const isLocal = win32.basename(localAppData).toLowerCase() === 'local';
  return win32.join(isLocal ? win32.dirname(localAppData) : localAppData, 'Roaming');
}

export function windowsInstalledAppPaths({
  localAppData,
  roamingAppData = inferRoamingAppData(localAppData),
}: WindowsAppData): WindowsAppPaths {
  const startMenu = win32.join(roamingAppData, 'Microsoft', 'Windows', 'Start Menu', 'Programs');
  const installationOf = (name: string): WindowsInstallation => {
    const installParent = win32.join(localAppData, name);
    const installRoot = win32.join(installParent, 'app');
    return {
      name,
      installParent,
      installRoot,
      executable: win32.join(installRoot, `${name}.exe`),
      stateFile: win32.join(installParent, WINDOWS_INSTALL_STATE),
      untriedStateFile: win32.join(installRoot, WINDOWS_INSTALL_STATE),
      shortcut: win32.join(startMenu, `${name}.lnk`),
    };
  };
  return {
    ...installationOf('Corvane'),
    legacyInstallations: [installationOf('Pallisk'), installationOf('Tessen')],
  };
}

function normalizeWindowsPath(file: string): string {
  return win32.resolve(file).replaceAll('/', '\\').toLowerCase();
}

export function isSameWindowsPath(one: string, other: string): boolean {
  return normalizeWindowsPath(one) === normalizeWindowsPath(other);
}

export function isInsideWindowsFolder(file: string, folder: string): boolean {
  return `${normalizeWindowsPath(file)}\\`.startsWith(`${normalizeWindowsPath(folder)}\\`);
}

// OneDrive gives them names in the language of the user.
const USER_FOLDERS = ['downloads', 'download', 'desktop', 'documents', '下载', '桌面', '文档'];

/** Whether a package in this folder lies among files of the user: "extract here" makes no folder. */
export function isFolderOfUserFiles(folder: string, localAppData: string): boolean {
  const name = win32.basename(win32.resolve(folder)).toLowerCase();
  const isDrive = name === '';
  return isDrive || USER_FOLDERS.includes(name) || isInsideWindowsFolder(localAppData, folder);
}

export function isPortableWindowsApp(environment: Environment): boolean {
  return corvaneEnvironmentValue(environment, 'PORTABLE') === '1';
}

/** What a process tells of itself. */
export interface WindowsAppProcess {
  readonly platform: string;
  readonly isPackaged: boolean;
  readonly execPath: string;
  readonly localAppData: string;
  readonly portable: boolean;
}

/** Whether the app runs from where it was unpacked instead of from its fixed place. */
export function shouldBootstrapWindowsApp({
  platform,
  isPackaged,
  execPath,
  localAppData,
  portable,
}: WindowsAppProcess): boolean {
  if (platform !== 'win32' || !isPackaged || portable || localAppData === '') return false;
  return !isSameWindowsPath(execPath, windowsInstalledAppPaths({ localAppData }).executable);
}
