import * as fs from 'node:fs';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { onTestFinished } from 'vitest';
import { type InstallSystem, installSystem } from '../windows-install-system.js';

export const LOCAL_APP_DATA = 'C:\\Users\\Ann\\AppData\\Local';

/** How a version of the app behaves once it is started. */
export type AppBehaviour = 'works' | 'ends' | 'hangs';

/** Windows paths on a real folder, and apps that are a program and its code, both of one version. */
export async function useWindowsMachine() {
  const root = await mkdtemp(path.join(tmpdir(), 'corvane-windows-'));
  onTestFinished(() => rm(root, { recursive: true }));
  const real = installSystem(fs);
  const started: string[] = [];
  const here = (file: string) => path.join(root, file.replace(/^C:/, '').replaceAll('\\', '/'));
  const read = (file: string) => readFile(here(file), 'utf8').catch(() => '');

  const system: InstallSystem = {
    exists: (file) => real.exists(here(file)),
    readText: (file) => real.readText(here(file)),
    writeText: (file, text) => real.writeText(here(file), text),
    makeFolder: (folder) => real.makeFolder(here(folder)),
    copyFolder: (from, to) => real.copyFolder(here(from), here(to)),
    move: (from, to) => real.move(here(from), here(to)),
    remove: (file) => real.remove(here(file)),
    async start(program, args) {
      const [version = '', behaviour] = (await read(program)).split(' ');
      started.push([version, ...args].join(' '));
      const confirm = args.find((argument) => argument.startsWith('--corvane-install-confirm='));
      if (behaviour === 'works' && confirm) {
        await real.writeText(here(confirm.slice(confirm.indexOf('=') + 1)), '');
      }
      return { pid: 7, hasExited: () => behaviour === 'ends' };
    },
    stop: async () => undefined,
    waitForExit: async () => true,
    wait: async () => undefined,
  };

  return {
    system,
    started,
    async writeApp(folder: string, version: string, behaviour: AppBehaviour = 'works') {
      await mkdir(here(`${folder}\\resources`), { recursive: true });
      await writeFile(here(`${folder}\\Corvane.exe`), `${version} ${behaviour}`);
      await writeFile(here(`${folder}\\resources\\app.asar`), version);
    },
    async write(file: string, text: string) {
      await mkdir(path.dirname(here(file)), { recursive: true });
      await writeFile(here(file), text);
    },
    read,
    /** The version of an app all of whose files are there; empty for any other folder. */
    async wholeVersion(folder: string): Promise<string> {
      const [version] = (await read(`${folder}\\Corvane.exe`)).split(' ');
      return version === (await read(`${folder}\\resources\\app.asar`)) ? version : '';
    },
  };
}
