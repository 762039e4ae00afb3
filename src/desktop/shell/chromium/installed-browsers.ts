import { existsSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';

const COMMANDS = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'microsoft-edge-stable',
];

const MAC_APPS = ['Chromium', 'Google Chrome', 'Microsoft Edge'];

const WINDOWS_PROGRAMS = [
  ['Chromium', 'Application', 'chrome.exe'],
  ['Google', 'Chrome', 'Application', 'chrome.exe'],
  ['Microsoft', 'Edge', 'Application', 'msedge.exe'],
];

type Environment = Readonly<Record<string, string | undefined>>;

/** Where browsers of Chromium's kind usually are, the most fitting ones first. */
export function browserPlaces(
  platform: string,
  environment: Environment,
  home: string,
): readonly string[] {
  if (platform === 'win32') {
    const folders = ['ProgramFiles', 'ProgramFiles(x86)', 'LOCALAPPDATA'].flatMap(
      (name) => environment[name] ?? [],
    );
    return WINDOWS_PROGRAMS.flatMap((parts) =>
      folders.map((folder) => path.win32.join(folder, ...parts)),
    );
  }
  const folders = (environment['PATH'] ?? '').split(':').filter(Boolean);
  const commands = COMMANDS.flatMap((name) =>
    folders.map((folder) => path.posix.join(folder, name)),
  );
  if (platform !== 'darwin') return commands;
  const apps = MAC_APPS.flatMap((name) =>
    ['/', home].map((root) =>
      path.posix.join(root, 'Applications', `${name}.app/Contents/MacOS/${name}`),
    ),
  );
  return [...commands, ...apps];
}

/** The browser named in the environment, else the first one that is installed; empty when none is. */
export function findBrowser(): string {
  const named = process.env['CORVANE_CHROMIUM'];
  if (named) return named;
  return browserPlaces(process.platform, process.env, os.homedir()).find(existsSync) ?? '';
}
