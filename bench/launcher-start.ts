import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { runGitCommand } from '../src/server/git/git-command.js';
import { removeFolder } from '../src/server/testing/remove-folder.js';
import { type Benchmark, medianTime } from './benchmark.js';
import { startLauncher } from './support/launcher.js';

async function showPage(folder: string): Promise<void> {
  const { url, stop } = await startLauncher(folder);
  await (await fetch(url)).text();
  await stop();
}

export const launcherStart: Benchmark = {
  name: 'Starting a server, from the command to its first answer',
  goal: 'under 300 ms after Node itself has started',
  async measure() {
    const folder = await mkdtemp(path.join(os.tmpdir(), 'corvane-bench-'));
    try {
      await runGitCommand(folder, ['init', '--quiet']);
      const bare = await medianTime(() => once(spawn(process.execPath, ['-e', '0']), 'exit'));
      const whole = await medianTime(() => showPage(folder));
      const own = whole - bare;
      return { result: `${own.toFixed(0)} ms (Node: ${bare.toFixed(0)} ms)`, ok: own < 300 };
    } finally {
      await removeFolder(folder);
    }
  },
};
