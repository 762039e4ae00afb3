import { type ChildProcess, spawn } from 'node:child_process';
import { mkdir, readdir, readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { onTestFinished, vi } from 'vitest';
import { listenWithFallback } from '../src/server/http/listen.js';
import { useRepository } from '../src/server/testing/test-server.js';

export const PROGRAM = fileURLToPath(new URL('../dist', import.meta.url));

interface Terminal {
  readonly root: string;
  /**
   * Runs the launcher until it has ended or serves; answers what it printed. `openers` is a folder with
   * the program that opens its page: without one it stays closed.
   */
  readonly corvane: (
    line: string,
    place?: { cwd?: string; program?: string; openers?: string },
  ) => Promise<string>;
  /** The process that serves the repository. */
  readonly server: () => Promise<number>;
}

/** A terminal in a new repository, with a temporary folder of its own. */
export async function useTerminal(): Promise<Terminal> {
  const root = await useRepository({ 'README.md': '# Notes\n', 'docs/a.md': '# A\n' });
  const temporary = path.join(root, '../temporary');
  await mkdir(temporary);

  const server = async () => {
    const record = (await readdir(temporary, { recursive: true })).find((name) =>
      name.endsWith('.json'),
    );
    const text = record ? await readFile(path.join(temporary, record), 'utf8') : '';
    return Number(/"pid": (\d+)/.exec(text)?.[1]);
  };
  const launchers: ChildProcess[] = [];
  onTestFinished(async () => {
    for (const launcher of launchers) launcher.kill('SIGKILL');
    // A server that restarted is nobody's child.
    const pid = await server();
    if (pid && !launchers.some((launcher) => launcher.pid === pid)) process.kill(pid);
  });

  const corvane: Terminal['corvane'] = async (
    line,
    { cwd = root, program = PROGRAM, openers } = {},
  ) => {
    const entry = path.join(program, 'src/cli/corvane.js');
    const args = [...(openers ? [] : ['--no-open']), ...line.split(' ')];
    const PATH = [openers, process.env['PATH']].filter(Boolean).join(path.delimiter);
    const launcher = spawn(process.execPath, [entry, ...args], {
      cwd,
      env: { ...process.env, PATH, TMPDIR: temporary },
    });
    launchers.push(launcher);
    let printed = '';
    let hasEnded = false;
    for (const stream of [launcher.stdout, launcher.stderr]) {
      stream.on('data', (chunk) => {
        printed += String(chunk);
      });
    }
    launcher.on('close', () => {
      hasEnded = true;
    });
    await vi.waitUntil(() => hasEnded || printed.includes('Ctrl+C'), { timeout: 30_000 });
    return printed;
  };
  return { root, server, corvane };
}

/** One below those that the system hands out: none of the connections beside this test takes it. */
export async function freePort(): Promise<number> {
  const probe = createServer();
  const port = await listenWithFallback(probe, 20_000 + Math.floor(Math.random() * 10_000));
  probe.close();
  return port;
}
