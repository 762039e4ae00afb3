import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, realpath, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { createInterface } from 'node:readline';
import { type Browser, type BrowserContextOptions, chromium, type Page } from 'playwright';
import { findBrowser } from '../src/desktop/shell/chromium/installed-browsers.js';
import { runGitCommand } from '../src/server/git/git-command.js';
import { pathWithGit } from '../src/server/testing/git-in-path.js';
import { removeFolder } from '../src/server/testing/remove-folder.js';

// Tests and benchmarks run in the project's folder.
const PROGRAM = path.resolve('dist/src/cli/corvane.js');

type Files = Readonly<Record<string, string | Uint8Array>>;

/** The built program on a real repository. */
export interface ServedRepository {
  /** The server's address, without a path. */
  readonly origin: string;
  readonly root: string;
  readonly write: (file: string, content: string | Uint8Array) => Promise<void>;
  readonly git: (...args: string[]) => Promise<string>;
  readonly close: () => Promise<void>;
}

/** With its page open in Chromium. */
export interface Workbench extends ServedRepository {
  readonly page: Page;
  readonly browser: Browser;
  /** What the page failed with and nobody caught. */
  readonly errors: readonly Error[];
}

export interface WorkbenchOptions {
  readonly files: Files;
  /** Path and query of the page's address. */
  readonly address?: string;
  readonly context?: BrowserContextOptions;
  /** Runs in the page before its own scripts. */
  readonly initScript?: () => void;
  /** What a shell does before each Git command of the server. */
  readonly beforeGit?: string;
}

async function startServer(root: string, beforeGit: string) {
  const PATH = beforeGit
    ? await pathWithGit(path.join(root, '../bin'), beforeGit)
    : process.env['PATH'];
  const server = spawn(process.execPath, [PROGRAM, '--no-open', '--port', '0'], {
    cwd: root,
    // The launcher notes its servers in the temporary folder.
    env: { ...process.env, PATH, TMPDIR: path.dirname(root) },
  });
  const stop = async () => {
    if (server.exitCode !== null || server.signalCode !== null) return;
    server.kill();
    await once(server, 'exit');
  };
  for await (const line of createInterface(server.stdout)) {
    const origin = /http:\/\/[\d.]+:\d+/.exec(line)?.[0];
    if (origin) return { origin, stop };
  }
  throw new Error('The server ended before it printed its address.');
}

export async function serveRepository(files: Files, beforeGit = ''): Promise<ServedRepository> {
  const folder = await realpath(await mkdtemp(path.join(os.tmpdir(), 'corvane-e2e-')));
  const root = path.join(folder, 'notes');
  const write = async (file: string, content: string | Uint8Array) => {
    await mkdir(path.dirname(path.join(root, file)), { recursive: true });
    await writeFile(path.join(root, file), content);
  };
  const git = async (...args: string[]) => (await runGitCommand(root, args)).stdout.trim();
  for (const [file, content] of Object.entries(files)) await write(file, content);
  await git('init', '--quiet', '--template=', '-b', 'main');
  await git('config', 'user.name', 'Ann');
  await git('config', 'user.email', 'ann@example.org');
  await git('add', '--all');
  await git('commit', '--quiet', '-m', 'Begin');

  const { origin, stop } = await startServer(root, beforeGit);
  const close = async () => {
    await stop();
    await removeFolder(folder);
  };
  return { origin, root, write, git, close };
}

export async function startWorkbench({
  files,
  address = '/',
  context = {},
  initScript,
  beforeGit,
}: WorkbenchOptions): Promise<Workbench> {
  const served = await serveRepository(files, beforeGit);
  const browser = await chromium.launch({ executablePath: findBrowser() });
  const close = async () => {
    await browser.close();
    await served.close();
  };
  const page = await browser.newPage({ viewport: { width: 1440, height: 900 }, ...context });
  // On a busy machine everything comes late.
  page.setDefaultTimeout(60_000);
  const errors: Error[] = [];
  page.on('pageerror', (error) => errors.push(error));
  if (initScript) await page.addInitScript(initScript);
  await page.goto(served.origin + address);
  await page.waitForFunction(() => !document.querySelector('#workbench-loading'));
  return { ...served, page, browser, errors, close };
}
