import { chmod, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { createMemoryShell, type MemoryShell } from '../../shell/memory.js';
import { beginState } from '../../state.js';
import type { WindowsInstallPlan } from './install-plan.js';
import { runWindowsAppInstall } from './install-run.js';

const ENDED_PROCESS = 2 ** 22 + 1;

/** A package whose program is a script, and a place for it. */
async function usePackage(script: string) {
  const folder = await mkdtemp(path.join(tmpdir(), 'corvane-install-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const shell = createMemoryShell({ folder, platform: 'win32', packaged: true });
  beginState(shell);
  const program = path.join(folder, 'package/Corvane.exe');
  await mkdir(path.dirname(program));
  await writeFile(program, `#!/bin/sh\n${script}\n`);
  await chmod(program, 0o755);
  const home = path.join(folder, 'Corvane');
  const plan: WindowsInstallPlan = {
    status: 'install',
    version: '3.0.2',
    processId: process.pid,
    installedVersion: '',
    args: [],
    sourceRoot: path.dirname(program),
    installed: {
      name: 'Corvane',
      installParent: home,
      installRoot: path.join(home, 'app'),
      executable: path.join(home, 'app/Corvane.exe'),
      stateFile: path.join(home, 'install-state.json'),
      untriedStateFile: path.join(home, 'app/install-state.json'),
      shortcut: '',
    },
    stagingRoot: path.join(home, 'next'),
    previousRoot: path.join(home, 'previous'),
    confirmFile: path.join(home, 'confirm'),
  };
  return { shell, plan };
}

const operations = (shell: MemoryShell) => shell.calls.map(([operation]) => operation);

test('an installation takes the lock, gives it to the new app, and ends, even if its page is silent', async () => {
  const { shell, plan } = await usePackage('echo > "${1#*=}"; sleep 1');
  shell.answers.load = () => new Promise(() => undefined);
  shell.answers.run = () => new Promise(() => undefined);
  await runWindowsAppInstall(plan);
  const lock = operations(shell).filter((name) => /lock|exit/i.test(name));
  expect(lock).toEqual(['lockInstance', 'unlockInstance', 'exit']);
  expect(shell.calls.at(-1)).toEqual(['exit', 0]);
  expect(await readFile(plan.installed.untriedStateFile, 'utf8')).toContain('3.0.2');
  expect(shell.createdWindows[0]?.close()).toBe(false);
});

test('each step is told once the page is there', async () => {
  const { shell, plan } = await usePackage('exit 1');
  const told: string[] = [];
  shell.answers.load = () => wait(50, true);
  shell.answers.run = (script, page) =>
    void told.push(`${page.url().slice(0, 4)}: ${/"phase":"(\w+)"/.exec(script)?.[1]}`);
  await runWindowsAppInstall(plan);
  expect(told).toEqual(['data: copying', 'data: switching', 'data: starting', 'data: error']);
});

test.each<[string, Partial<WindowsInstallPlan>, string]>([
  ['the app runs', {}, 'Quit the running Corvane first'],
  ['the new version ends at once', {}, 'Corvane could not update.'],
  [
    'the package lies among other files',
    { sourceRoot: tmpdir() },
    'Extract the package into a folder of its own',
  ],
])('when %s, the user is told and the process fails', async (reason, change, text) => {
  const { shell, plan } = await usePackage('exit 1');
  shell.answers.lockInstance = () => reason !== 'the app runs';
  await runWindowsAppInstall({ ...plan, ...change });
  expect(JSON.stringify(shell.calls)).toContain(text);
  expect(shell.calls.at(-1)).toEqual(['exit', 1]);
});

test('an update that finds the app started again waits for the next quit', async () => {
  const { shell, plan } = await usePackage('exit 1');
  shell.answers.lockInstance = () => false;
  await runWindowsAppInstall({ ...plan, status: 'update', waitForPid: ENDED_PROCESS });
  expect(operations(shell)).not.toContain('errorBox');
  expect(shell.calls.at(-1)).toEqual(['exit', 0]);
});
