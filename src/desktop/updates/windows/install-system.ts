import type * as fs from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { runExternalCommand } from '../../../server/external-command.js';
import { moveWhenFree } from '../../files.js';
import { type ExitPatience, startDetachedProcess, waitForProcessExit } from '../../processes.js';

/** An app is many files, of which an antivirus program may look at each. */
export const APP_PATIENCE_MS = 10_000;

export interface StartedApp {
  readonly pid: number | undefined;
  /** Null while it runs. An app that finds another one running ends with 0. */
  readonly exitCode: () => number | null;
}

/** All that an installation does to the machine. */
export interface InstallSystem {
  readonly exists: (file: string) => boolean;
  /** The names in a folder; none where there is no folder. */
  readonly list: (folder: string) => readonly string[];
  /** Empty when the file cannot be read. */
  readonly readText: (file: string) => string;
  readonly writeText: (file: string, text: string) => Promise<void>;
  readonly makeFolder: (folder: string) => Promise<void>;
  readonly copyFolder: (from: string, to: string) => Promise<void>;
  readonly move: (from: string, to: string) => Promise<void>;
  /** What is not there is removed already. */
  readonly remove: (file: string) => Promise<void>;
  readonly start: (program: string, args: readonly string[]) => Promise<StartedApp>;
  /** With all that it started. */
  readonly stop: (pid: number) => Promise<void>;
  readonly waitForExit: (pid: number, patience: ExitPatience) => Promise<boolean>;
  readonly wait: (ms: number) => Promise<void>;
}

/** `files` are those of the shell, which take a packed app for the one file that it is. */
export function installSystem(files: typeof fs): InstallSystem {
  const { promises } = files;
  return {
    exists: files.existsSync,
    list: (folder) => (files.existsSync(folder) ? files.readdirSync(folder) : []),
    readText(file) {
      try {
        return files.readFileSync(file, 'utf8');
      } catch {
        return '';
      }
    },
    writeText: (file, text) => promises.writeFile(file, text),
    async makeFolder(folder) {
      await promises.mkdir(folder, { recursive: true });
    },
    copyFolder: (from, to) => promises.cp(from, to, { recursive: true }),
    move: (from, to) =>
      moveWhenFree(from, to, { move: promises.rename, patienceMs: APP_PATIENCE_MS }),
    remove: (file) => promises.rm(file, { recursive: true, force: true, maxRetries: 3 }),
    async start(program, args) {
      const app = await startDetachedProcess(program, args);
      return { pid: app.pid, exitCode: () => app.exitCode ?? (app.signalCode === null ? null : 1) };
    },
    async stop(pid) {
      const args = ['/PID', String(pid), '/T', '/F'];
      await runExternalCommand('taskkill', args, { windowsHide: true }).catch(() => undefined);
    },
    waitForExit: waitForProcessExit,
    wait: (ms) => wait(ms),
  };
}
