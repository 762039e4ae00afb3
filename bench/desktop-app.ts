import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, realpath, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';
import {
  type DesktopApp,
  spawnDesktopApp,
  startDesktopApp,
  watchDesktopApp,
} from '../e2e/start-desktop.js';
import { runGitCommand } from '../src/server/git/git-command.js';
import { removeFolder } from '../src/server/testing/remove-folder.js';
import type { Benchmark } from './benchmark.js';
import { paintTimesOf } from './support/paint-times.js';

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
  await runGitCommand(root, ['add', '.']);
  const author = ['-c', 'user.name=Ann', '-c', 'user.email=ann@a.example'];
  await runGitCommand(root, [...author, 'commit', '--quiet', '-m', 'Begin']);
  return root;
}

/** From the start of the process to a document that can be read. */
const readableAfter = () =>
  inFolder(async (folder) => {
    const root = await createRepository(folder, 'notes');
    const begin = Date.now();
    const starting = spawnDesktopApp(folder, ['--repo', root]);
    // Whoever looks at its page meanwhile holds it up.
    await wait(2500);
    const app = await watchDesktopApp(folder, starting);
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

/** Runs the app with two repositories open; each switch shows the one that was hidden. */
const withTwoRepositories = <Result>(
  use: (app: DesktopApp, showOther: () => Promise<number>) => Promise<Result>,
) =>
  inFolder(async (folder) => {
    const names = ['notes', 'site'];
    const [notes = '', site = ''] = await Promise.all(
      names.map((name) => createRepository(folder, name)),
    );
    const app = await startDesktopApp(folder, ['--repo', notes]);
    const shown = (name: string) =>
      app.page().waitForFunction((end) => document.title.endsWith(end), ` - ${name}`);
    await shown('notes');
    // The app that runs takes it over.
    spawnDesktopApp(folder, ['--repo', site]);
    await shown('site');
    const showOther = async () => {
      const [name = ''] = names;
      names.reverse();
      const begin = Date.now();
      app.type('key Control+Alt+ArrowRight');
      await app
        .page()
        .waitForFunction((id) => new URLSearchParams(location.search).get('repo') === id, name);
      const { readable } = await paintTimesOf(app.page());
      await shown(name);
      return readable - begin;
    };
    try {
      return await use(app, showOther);
    } finally {
      await app.quit();
    }
  });

export const repositorySwitch: Benchmark = {
  name: 'Switching between two repositories, from the key to a document that can be read',
  goal: 'at most 150 ms longer than loading the page',
  measure: () =>
    withTwoRepositories(async (app, showOther) => {
      const switches: number[] = [];
      const loads: number[] = [];
      for (let round = 0; round < 8; round += 1) {
        switches.push(await showOther());
        const begin = Date.now();
        await app.page().reload();
        loads.push((await paintTimesOf(app.page())).readable - begin);
      }
      const own = Math.min(...switches) - Math.min(...loads);
      const details = `loading the page takes ${Math.min(...loads).toFixed(0)} ms`;
      return { result: `${own.toFixed(0)} ms (${details})`, ok: own <= 150 };
    }),
};

/** Has the app's process tell on a signal how much memory its values need, without compiled code. */
const HEAP_PROBE = `
  import v8 from 'node:v8';
  import vm from 'node:vm';
  v8.setFlagsFromString('--expose-gc');
  const collectGarbage = vm.runInNewContext('gc');
  process.on('SIGUSR2', () => {
    collectGarbage();
    const code = v8.getHeapCodeStatistics();
    const codeSize = code.code_and_metadata_size + code.bytecode_and_metadata_size;
    console.log('[memory ' + (process.memoryUsage().heapUsed - codeSize) + ']');
  });`;

async function usedMemory(app: DesktopApp): Promise<number> {
  const { length } = app.output();
  app.process.kill('SIGUSR2');
  for (;;) {
    await wait(20);
    const bytes = /\[memory (\d+)\]/.exec(app.output().slice(length))?.[1];
    if (bytes !== undefined) return Number(bytes);
  }
}

/** What V8 notes about code that runs often grows for a while. */
const TOLERATED_BYTES = 1_000_000;

export const switchMemory: Benchmark = {
  name: "Memory of the desktop app's process after fifty switches",
  goal: 'at most 1 MB more than after the fifth',
  async measure() {
    process.env['NODE_OPTIONS'] = `--import=data:text/javascript,${encodeURIComponent(HEAP_PROBE)}`;
    const measured = withTwoRepositories(async (app, showOther) => {
      for (let count = 0; count < 5; count += 1) await showOther();
      const early = await usedMemory(app);
      for (let count = 5; count < 50; count += 1) await showOther();
      return { early, late: await usedMemory(app) };
    });
    const { early, late } = await measured.finally(() => delete process.env['NODE_OPTIONS']);
    const megabytes = (bytes: number) => `${(bytes / 1e6).toFixed(1)} MB`;
    return {
      result: `${megabytes(late)}, after the fifth ${megabytes(early)}`,
      ok: late - early <= TOLERATED_BYTES,
    };
  },
};
