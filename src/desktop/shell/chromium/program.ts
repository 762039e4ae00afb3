import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import path from 'node:path';
import { Readable, Writable } from 'node:stream';
import { connectDevTools, type DevTools } from './devtools.js';

/** The Chromium to use: the one named in the environment, else the one on the PATH. */
export function chromiumPath(): string {
  const named = process.env['CORVANE_CHROMIUM'];
  if (named) return named;
  const onPath = (process.env['PATH'] ?? '')
    .split(path.delimiter)
    .map((folder) => path.join(folder, 'chromium'))
    .find((candidate) => existsSync(candidate));
  return onPath ?? 'chromium';
}

export interface RunningChromium {
  readonly process: ChildProcess;
  readonly devTools: DevTools;
}

export interface ChromiumOptions {
  /** Where its pages keep their storage. */
  readonly folder: string;
  /** Without a screen, and open to tests that want to use its pages. */
  readonly headless: boolean;
}

/** Starts Chromium with one window that has no controls of a browser. */
export function startChromium({ folder, headless }: ChromiumOptions): RunningChromium {
  const args = [
    '--app=data:text/html,',
    `--user-data-dir=${folder}`,
    '--remote-debugging-pipe',
    '--no-first-run',
    '--no-default-browser-check',
    // It shows the app and nothing else, and asks no server but the app's own.
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    '--disable-features=Translate',
    // Without its sandbox Chromium warns above every page; as root it does not start with one.
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
    ...(headless ? ['--headless=new', '--remote-debugging-port=0', '--window-size=1280,860'] : []),
  ];
  const child = spawn(chromiumPath(), args, {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    // Control+C in the terminal ends the program first, which saves what its pages hold.
    detached: true,
  });
  const [, , , input, output] = child.stdio;
  if (!(input instanceof Writable) || !(output instanceof Readable)) {
    throw new Error('Chromium cannot be spoken with.');
  }
  return { process: child, devTools: connectDevTools(input, output) };
}
