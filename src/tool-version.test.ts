import { mkdir, mkdtemp, utimes, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { removeFolder } from './server/testing/remove-folder.js';
import { createToolVersionMonitor, toolFingerprint } from './tool-version.js';

async function useProgramFolder() {
  const appRoot = await mkdtemp(path.join(os.tmpdir(), 'corvane-program-'));
  onTestFinished(() => removeFolder(appRoot));
  const write = async (name: string, text: string) => {
    await mkdir(path.dirname(path.join(appRoot, name)), { recursive: true });
    await writeFile(path.join(appRoot, name), text);
  };
  await write('package.json', '{}');
  await write('src/server.js', 'one');
  await write('public/app.js', 'one');
  return { appRoot, write };
}

test('the program’s own files count, what is installed beside them does not', async () => {
  const { appRoot, write } = await useProgramFolder();
  const { fingerprint } = await toolFingerprint({ appRoot });
  await write('README.md', '');
  await write('src/node_modules/library/index.js', '');
  await write('public/icons/.DS_Store', '');
  const { files, ...after } = await toolFingerprint({ appRoot });
  const expected = ['package.json', 'public/app.js', 'src/server.js'];
  expect(files).toEqual(expected.map((name) => path.normalize(name)));
  expect(after.fingerprint).toBe(fingerprint);
});

test('a changed program is stale until its files are as they were', async () => {
  const { appRoot, write } = await useProgramFolder();
  const monitor = await createToolVersionMonitor({ appRoot });
  const isStale = async () => (await monitor.checkForUpdate({ force: true })).stale;
  expect(await isStale()).toBe(false);

  await write('src/server.js', 'another');
  expect(await isStale()).toBe(true);
  await write('src/server.js', 'one');
  expect(await isStale()).toBe(false);

  await utimes(path.join(appRoot, 'src/server.js'), 1, 1);
  expect(await isStale()).toBe(false);
  await write('public/new.js', '');
  expect(await isStale()).toBe(true);
});

test('a program that is taken away is stale once another one is there', async () => {
  const { appRoot, write } = await useProgramFolder();
  const monitor = await createToolVersionMonitor({ appRoot });
  await removeFolder(appRoot);
  expect((await monitor.checkForUpdate({ force: true })).stale).toBe(false);
  await write('src/server.js', 'another');
  expect((await monitor.checkForUpdate({ force: true })).stale).toBe(true);
});

test('frequent questions are answered from memory, urgent ones from the disk', async () => {
  const { appRoot, write } = await useProgramFolder();
  let time = 100_000;
  const monitor = await createToolVersionMonitor({ appRoot, now: () => time });
  await monitor.checkForUpdate();
  await write('src/server.js', 'another');

  time += 10_000;
  expect((await monitor.checkForUpdate()).stale).toBe(false);
  const urgent = await monitor.checkForUpdate({ force: true });
  expect(urgent.stale).toBe(true);
  expect(urgent.startupFingerprint).toBe(monitor.startupFingerprint);

  await write('src/server.js', 'one');
  time += 30_000;
  expect((await monitor.checkForUpdate()).stale).toBe(false);
});
