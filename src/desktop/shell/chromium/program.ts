import { type ChildProcess, spawn } from 'node:child_process';
import { Readable, Writable } from 'node:stream';
import { connectDevTools, type DevTools } from './devtools.js';
import { findBrowser } from './installed-browsers.js';

const MAX_COMPLAINTS_LENGTH = 2000;

export interface RunningChromium {
  readonly process: ChildProcess;
  readonly devTools: DevTools;
  /** What it first complained of. */
  readonly complaint: () => string;
}

interface ChromiumOptions {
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
  const child = spawn(findBrowser() || 'chromium', args, {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    // Control+C in the terminal ends the program first, which saves what its pages hold.
    detached: true,
  });
  const [, , errors, input, output] = child.stdio;
  if (!(input instanceof Writable) || !(output instanceof Readable)) {
    throw new Error('Chromium cannot be spoken with.');
  }
  let complaints = '';
  errors?.on('data', (text: Buffer) => {
    complaints = (complaints + String(text)).slice(0, MAX_COMPLAINTS_LENGTH);
  });
  return {
    process: child,
    devTools: connectDevTools(input, output),
    complaint: () => /:ERROR:[^\]]*\] (.+)/.exec(complaints)?.[1] ?? complaints.trim(),
  };
}
