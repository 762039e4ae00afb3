import { once } from 'node:events';
import { mkdtemp } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { readDesktopConfig } from '../src/desktop/configuration/config.js';
import { removeFolder } from '../src/server/testing/remove-folder.js';
import { type DesktopApp, spawnDesktopApp, startDesktopApp } from './start-desktop.js';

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
