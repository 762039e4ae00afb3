import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, realpath, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { startDesktopApp } from '../e2e/start-desktop.js';
import { runGitCommand } from '../src/server/git/git-command.js';
import type { Benchmark } from './benchmark.js';
import { paintTimesOf } from './support/paint-times.js';
import { removeFolder } from '../src/server/testing/remove-folder.js';

const DOCUMENT = `# Plan\n\n${'What the team wants to reach this year, and in which order. '.repeat(20)}`;

async function inFolder<Result>(use: (folder: string) => Promise<Result>): Promise<Result> {
  const folder = await realpath(await mkdtemp(path.join(os.tmpdir(), 'corvane-bench-')));
  try {
    return await use(folder);
  } finally {
    await removeFolder(folder);
  }
}

async function createRepository(folder: string, name: string): Promise<string> {
  const root = path.join(folder, name);
  await mkdir(root);
  await writeFile(path.join(root, 'README.md'), DOCUMENT);
  await runGitCommand(root, ['init', '--quiet', '--template=']);
  return root;
}

/** From the start of the process to a document that can be read. */
const readableAfter = () =>
  inFolder(async (folder) => {
    const root = await createRepository(folder, 'notes');
    const begin = Date.now();
    const app = await startDesktopApp(folder, ['--repo', root]);
    await app.page().waitForURL('http://127.0.0.1:*/**');
    const { readable } = await paintTimesOf(app.page());
    await app.quit();
    return readable - begin;
  });

/** The same shell with nothing but a text. */
const EMPTY_APP = `
  const { createChromiumShell } = await import(process.argv[1]);
  const shell = createChromiumShell({ headless: true });
  shell.setPath('sessionData', process.argv[2]);
  const { page } = shell.createWindow({ title: '', background: '', width: 1280, height: 860 });
  await page.load('data:text/html,<p>text');
  console.log(await page.run(
    'new Promise((resolve) => new PerformanceObserver((list) =>' +
      'resolve(performance.timeOrigin + list.getEntries()[0].startTime)' +
    ').observe({ type: "paint", buffered: true }))'
  ));
  shell.exit(0);`;

const emptyAfter = () =>
  inFolder(async (folder) => {
    const shell = path.resolve('dist/src/desktop/shell/chromium/chromium-shell.js');
    const begin = Date.now();
    const app = spawn(process.execPath, ['--input-type=module', '-e', EMPTY_APP, shell, folder]);
    const [painted] = await Promise.all([text(app.stdout), once(app, 'exit')]);
    return Number(painted) - begin;
  });

export const desktopStart: Benchmark = {
  name: 'Starting the desktop app, from its process to a document that can be read',
  goal: 'at most 400 ms after an empty window of the same shell',
  async measure() {
    const whole: number[] = [];
    const empty: number[] = [];
    for (let round = 0; round < 5; round += 1) {
      whole.push(await readableAfter());
      empty.push(await emptyAfter());
    }
    const own = Math.min(...whole) - Math.min(...empty);
    const details = `the empty window takes ${Math.min(...empty).toFixed(0)} ms`;
    return { result: `${own.toFixed(0)} ms (${details})`, ok: own <= 400 };
  },
};
