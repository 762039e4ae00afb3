import { once } from 'node:events';
import { mkdtemp } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { readDesktopConfig } from '../src/desktop/config.js';
import { type DesktopApp, spawnDesktopApp, startDesktopApp } from './start-desktop.js';
import { removeFolder } from '../src/server/testing/remove-folder.js';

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

test('the app runs once, and remembers its window', async () => {
  const second = spawnDesktopApp(folder, ['--repo', '.']);
  expect(await once(second, 'exit')).toEqual([0, null]);
  await app.quit();
  const { windowState } = await readDesktopConfig({ userDataDir: path.join(folder, 'user-data') });
  expect(windowState?.bounds).toMatchObject({ width: 1280, height: 860 });
});
