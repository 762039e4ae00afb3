import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, realpath, rm, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { createInterface } from 'node:readline';
import { fileURLToPath } from 'node:url';
import { type Browser, chromium, type Page } from 'playwright';
import { onTestFinished } from 'vitest';
import { runGitCommand } from '../src/server/git/git-command.js';
import { chromiumPath } from './chromium.js';

const PROGRAM = fileURLToPath(new URL('../dist/src/cli/corvane.js', import.meta.url));

/** The built program on a real repository, with its page open. */
export interface Workbench {
  readonly page: Page;
  readonly browser: Browser;
  /** Where the page was opened, without a document. */
  readonly origin: string;
  readonly root: string;
  readonly write: (file: string, content: string | Uint8Array) => Promise<void>;
  readonly git: (...args: string[]) => Promise<string>;
}

interface WorkbenchOptions {
  readonly files: Readonly<Record<string, string | Uint8Array>>;
  /** The page's address behind the origin. */
  readonly address?: string;
  readonly locale?: string;
  readonly viewport?: { readonly width: number; readonly height: number };
}

async function startServer(root: string): Promise<string> {
  const server = spawn(process.execPath, [PROGRAM, '--no-open', '--port', '0'], { cwd: root });
  onTestFinished(async () => {
    server.kill();
    if (server.exitCode === null && server.signalCode === null) await once(server, 'exit');
  });
  for await (const line of createInterface(server.stdout)) {
    const origin = /http:\/\/[\d.]+:\d+/.exec(line)?.[0];
    if (origin) return origin;
  }
  throw new Error('The server ended before it printed its address.');
}

export async function openWorkbench({
  files,
  address = '/',
  locale = 'en-US',
  viewport = { width: 1440, height: 900 },
}: WorkbenchOptions): Promise<Workbench> {
  const folder = await realpath(await mkdtemp(path.join(os.tmpdir(), 'corvane-e2e-')));
  onTestFinished(() => rm(folder, { recursive: true, force: true }));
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

  const origin = await startServer(root);
  const browser = await chromium.launch({ executablePath: chromiumPath() });
  onTestFinished(() => browser.close());
  const page = await browser.newPage({ locale, viewport });
  // An error that nobody catches is a fault, whatever the test looks at.
  const errors: Error[] = [];
  page.on('pageerror', (error) => errors.push(error));
  onTestFinished(() => {
    if (errors.length > 0) throw new AggregateError(errors, 'The page reported errors.');
  });
  await page.goto(origin + address);
  await page.waitForFunction(() => !document.querySelector('#workbench-loading'));
  return { page, browser, origin, root, write, git };
}
