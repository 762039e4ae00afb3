import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type Browser, chromium, type Page } from 'playwright';

// Tests run in the project's folder.
const PROGRAM = path.resolve('dist/src/desktop/main-chromium.js');

const PATIENCE_MS = 30_000;

/** The built desktop app in a Chromium without a screen. */
export interface DesktopApp {
  readonly process: ChildProcess;
  /** All that it has printed: its dialogs are among that. */
  readonly output: () => string;
  /** Answers a dialog, or chooses from the menu as in "menu File > Export PDF...". */
  readonly type: (line: string) => void;
  /** The page in its main window. */
  readonly page: () => Page;
  /** Ends it as its user would, and waits until everything is saved. */
  readonly quit: () => Promise<void>;
}

/** What starts it with its user data in that folder. */
export function desktopCommand(folder: string): readonly string[] {
  const userData = path.join(folder, 'user-data');
  return [process.execPath, PROGRAM, '--headless', `--corvane-dev-user-data-dir=${userData}`];
}

export function spawnDesktopApp(
  folder: string,
  args: readonly string[],
  cwd = folder,
): ChildProcess {
  const [program = '', ...ownArgs] = desktopCommand(folder);
  return spawn(program, [...ownArgs, ...args], { cwd });
}

async function connect(folder: string): Promise<Browser> {
  const portFile = path.join(folder, 'user-data', 'DevToolsActivePort');
  const [port] = (await readFile(portFile, 'utf8')).split('\n');
  return chromium.connectOverCDP(`http://127.0.0.1:${port}`);
}

async function connectOnceStarted(folder: string): Promise<Browser> {
  const end = performance.now() + PATIENCE_MS;
  for (;;) {
    try {
      return await connect(folder);
    } catch (error) {
      if (performance.now() > end) throw error;
      await wait(50);
    }
  }
}

/** `folder` holds the app's user data, so that a second start there finds what the first one left. */
export function startDesktopApp(folder: string, args: readonly string[] = []): Promise<DesktopApp> {
  return watchDesktopApp(folder, spawnDesktopApp(folder, args));
}

export async function watchDesktopApp(folder: string, app: ChildProcess): Promise<DesktopApp> {
  let output = '';
  const listen = (chunk: unknown) => void (output += String(chunk));
  app.stdout?.on('data', listen);
  app.stderr?.on('data', listen);
  const browser = await connectOnceStarted(folder);
  const page = () => {
    const [first] = browser.contexts().flatMap((context) => context.pages());
    if (!first) throw new Error(`The app has no window: ${output}`);
    return first;
  };
  return {
    process: app,
    output: () => output,
    type: (line) => void app.stdin?.write(`${line}\n`),
    page,
    quit: async () => {
      if (app.exitCode !== null) return;
      const exited = once(app, 'exit');
      app.kill();
      await exited;
    },
  };
}
