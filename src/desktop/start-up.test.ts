import { mkdir, mkdtemp, readFile, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { runGitCommand } from '../server/git/git-command.js';
import { removeFolder } from '../server/testing/remove-folder.js';
import { desktopConfigPath } from './configuration/config-files.js';
import { chooseUserData } from './profile/user-data.js';
import { createMemoryShell, type MemoryShell } from './shell/memory.js';
import { startDesktop } from './start-up.js';
import { state } from './state.js';
import { pretendOpenRepository } from './testing/open-repository.js';
import { startApp } from './testing/running-app.js';

let folder = '';
let userDataDir = '';

beforeEach(async () => {
  folder = await mkdtemp(path.join(os.tmpdir(), 'corvane-start-'));
  userDataDir = path.join(folder, 'tessen');
});
afterEach(async () => {
  vi.restoreAllMocks();
  await removeFolder(folder);
});

function operations(shell: MemoryShell): readonly string[] {
  return shell.calls.map(([operation]) => operation);
}

test('the lock belongs to the folder, and a second start changes nothing', () => {
  const shell = createMemoryShell({ folder });
  shell.answers.lockInstance = () => false;
  chooseUserData(shell);
  startDesktop(shell);
  expect(operations(shell)).toEqual(['setPath', 'setPath', 'lockInstance', 'quit', 'exit']);
});

test('an app that is started again comes to the front', async () => {
  const { shell } = await startApp(folder);
  shell.tell('second-instance', ['corvane', '--quiet'], folder);
  expect(operations(shell).slice(-2)).toEqual(['window.show', 'window.focus']);
  // It has the arguments of the run before, and the user may be elsewhere by now.
  const { length } = shell.calls;
  shell.tell('second-instance', ['new', '--corvane-update-wait-pid=7', '--repo=/notes'], folder);
  expect(shell.calls).toHaveLength(length);
});

test('closing the window saves its place, then closes the server, once', async () => {
  const { shell } = await startApp(folder);
  const [window] = shell.createdWindows;
  const close = vi.fn(async () => {
    // The user is impatient; the server still writes.
    shell.quit();
    shell.tell('second-instance', ['corvane', '--repo', '.'], '/notes');
    shell.tell('second-instance', ['/downloads/corvane'], '/');
    expect(operations(shell)).not.toContain('exit');
  });
  pretendOpenRepository('/notes', { close });
  expect(window?.close()).toBe(false);
  await expect.poll(() => shell.calls).toContainEqual(['exit', 0]);
  expect(close).toHaveBeenCalledOnce();
  // That start has ended at the lock, and nobody else would bring the app.
  // The next one begins in another folder.
  expect(shell.calls).toContainEqual(['relaunch', ['--repo=/notes']]);
  expect(operations(shell).slice(-4)).toEqual(['window.destroy', 'quit', 'relaunch', 'exit']);
  expect(JSON.parse(await readFile(desktopConfigPath(userDataDir), 'utf8'))).toMatchObject({
    repoRoot: '/notes',
    windowState: { bounds: { width: 1280, height: 860 } },
  });
});

test('a click in the Dock while the app quits brings it back as it was started', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => undefined);
  const userData = `--corvane-dev-user-data-dir=${folder}/development`;
  const { shell } = await startApp(folder, {
    args: ['app.js', '--repo=/notes', userData],
    build: { platform: 'darwin' },
  });
  pretendOpenRepository('/notes', { close: async () => shell.tell('activate') });
  shell.quit();
  await expect.poll(() => shell.calls).toContainEqual(['exit', 0]);
  expect(shell.calls).toContainEqual(['relaunch', [path.resolve('app.js'), userData]]);
});

test('a workbench that is ready first does not wait for the progress page', async () => {
  const root = path.join(folder, 'notes');
  await runGitCommand(folder, ['init', '--quiet', '--template=', root]);
  const shell = createMemoryShell({ folder, argv: ['corvane', '--repo', root] });
  shell.answers.run = () => true;
  // Nothing lies over the window, and its own page for it never comes.
  shell.answers.load = (address, page) => {
    if (!address.startsWith('data:')) return true;
    return page === shell.createdWindows[0]?.page ? new Promise(() => undefined) : false;
  };
  chooseUserData(shell);
  startDesktop(shell);
  await expect.poll(() => state.isDesktopReady).toBe(true);
  expect(shell.createdWindows[0]?.page.url()).toBe(state.activeServer?.url);
  await state.activeServer?.close();
});

test('damaged settings stop the start and stay as they are', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  await mkdir(userDataDir);
  await writeFile(desktopConfigPath(userDataDir), '{');
  const shell = createMemoryShell({ folder });
  chooseUserData(shell);
  startDesktop(shell);
  await expect.poll(() => shell.calls).toContainEqual(['exit', 1]);
  const box = shell.calls.find(([operation]) => operation === 'errorBox');
  expect(box?.[1]).toBe('Corvane settings are damaged');
  expect(box?.[2]).toContain(desktopConfigPath(userDataDir));
  expect(await readFile(desktopConfigPath(userDataDir), 'utf8')).toBe('{');
});
