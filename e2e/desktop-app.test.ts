import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { readDesktopConfig } from '../src/desktop/configuration/config.js';
import { removeFolder } from '../src/server/testing/remove-folder.js';
import {
  type DesktopApp,
  desktopCommand,
  spawnDesktopApp,
  startDesktopApp,
  watchDesktopApp,
} from './start-desktop.js';

let folder = '';
let app: DesktopApp;

beforeEach(async () => {
  folder = await mkdtemp(path.join(os.tmpdir(), 'corvane-desktop-'));
  app = await startDesktopApp(folder);
});
afterEach(async () => {
  await app.quit();
  await removeFolder(folder);
});

test('without a browser the app says so and ends', async () => {
  vi.stubEnv('CORVANE_CHROMIUM', path.join(folder, 'gone'));
  const other = spawnDesktopApp(path.join(folder, 'other'), [], folder);
  vi.unstubAllEnvs();
  const [output, [code]] = await Promise.all([
    other.stderr ? text(other.stderr) : '',
    once(other, 'exit'),
  ]);
  expect([code, output]).toEqual([1, expect.stringContaining('Corvane needs Chromium')]);
});

test('the app runs once, and remembers its window', async () => {
  const second = spawnDesktopApp(folder, ['--repo', '.']);
  expect(await once(second, 'exit')).toEqual([0, null]);
  await app.quit();
  const { windowState } = await readDesktopConfig({ userDataDir: path.join(folder, 'user-data') });
  expect(windowState?.bounds).toMatchObject({ width: 1280, height: 860 });
});

test('the app runs on while a shell has its terminal, and hears who comes back', async () => {
  const place = path.join(folder, 'other');
  const shell = spawn('script', ['--quiet', '--command', 'bash --norc', '/dev/null']);
  onTestFinished(() => void shell.kill());
  shell.stdin.write(`${desktopCommand(place).join(' ')} &\n`);
  const { page, type, output } = await watchDesktopApp(place, shell);
  const hearsTyping = async () => {
    const before = output().length;
    const menu = () => {
      type('menu');
      return output().slice(before);
    };
    await expect.poll(menu, { interval: 200 }).toContain('menu File > ');
  };
  type('echo "The shell" hears');
  await expect.poll(output).toContain('The shell hears');
  await page().waitForSelector('.start');
  type('fg');
  await hearsTyping();
  const CONTROL_Z = '\x1a';
  type(CONTROL_Z);
  await hearsTyping();

  const CONTROL_C = '\x03';
  const before = output().length;
  shell.stdin.write(CONTROL_C);
  // Until then the app would read what is meant for the shell.
  await expect.poll(() => output().slice(before)).toMatch(/bash\S*[$#] $/);
  type('exit');
  await once(shell, 'exit');
});

test('the home page follows the system, and then the settings', async () => {
  const page = app.page();
  await page.waitForSelector('.start');
  const background = () => page.evaluate(() => getComputedStyle(document.body).backgroundColor);
  for (const [colorScheme, color] of [
    ['dark', 'rgb(17, 18, 20)'],
    ['light', 'rgb(246, 247, 249)'],
  ] as const) {
    await page.emulateMedia({ colorScheme });
    await expect.poll(background).toBe(color);
  }
  const name = 'tessen-desktop-preferences';
  for (const colorMode of ['dark', 'sepia']) {
    const isMissed = await page.evaluate(
      ([type, detail]) => dispatchEvent(new CustomEvent(type, { detail, cancelable: true })),
      [name, { colorMode }] as const,
    );
    expect(isMissed).toBe(false);
    expect(await background()).toBe('rgb(17, 18, 20)');
  }
});
