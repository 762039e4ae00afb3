// A program that asks others, such as Git at a remote, may wait for an answer that never comes. As long
// as it says something it works. When it falls silent it ends, together with all that it has started.
import { spawn, spawnSync } from 'node:child_process';
import type { ExternalCommandResult } from './external-command.js';

const isWindows = process.platform === 'win32';

const running = new Set<number>();

function endWithAllItStarted(id: number): void {
  try {
    if (isWindows) spawnSync('taskkill', ['/pid', String(id), '/t', '/f']);
    else process.kill(-id);
  } catch {
    // It ended in the same moment.
  }
}

process.on('exit', () => running.forEach(endWithAllItStarted));

export interface TalkingOptions {
  readonly cwd?: string;
  readonly env?: NodeJS.ProcessEnv | undefined;
  readonly silenceLimitMs: number;
}

/** Fails as `execFile` does. */
export function executeTalking(
  command: string,
  args: readonly string[],
  { silenceLimitMs, ...options }: TalkingOptions,
): Promise<ExternalCommandResult> {
  return new Promise((resolve, reject) => {
    // As the first of a group of its own it can be ended with the others.
    const child = spawn(command, args, {
      ...options,
      detached: !isWindows,
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    child.on('error', reject);
    const { pid } = child;
    if (pid === undefined) return;
    running.add(pid);
    const said = { stdout: '', stderr: '' };
    const fail = (reason: string, details: object) => {
      const message = `Command failed: ${[command, ...args].join(' ')}\n${reason}`;
      const stderr = withoutProgress(said.stderr);
      reject(Object.assign(new Error(message), { ...said, stderr, ...details }));
    };
    const silence = setTimeout(() => {
      endWithAllItStarted(pid);
      // Who left the group keeps them open.
      for (const stream of [child.stdout, child.stderr]) stream.destroy();
      fail(`Operation timed out: no word for ${silenceLimitMs / 1000} seconds.`, {});
    }, silenceLimitMs);
    for (const name of ['stdout', 'stderr'] as const) {
      child[name].setEncoding('utf8').on('data', (text: string) => {
        said[name] += text;
        silence.refresh();
      });
    }
    child.on('close', (code, signal) => {
      clearTimeout(silence);
      running.delete(pid);
      if (code === 0) resolve(said);
      else fail(withoutProgress(said.stderr), { code, signal });
    });
  });
}

/** Progress is written over and over into one line, which ends so when the work is done. */
function withoutProgress(text: string): string {
  const lines = text.split('\n').map((line) => line.slice(line.lastIndexOf('\r') + 1));
  return lines.filter((line) => !line.trimEnd().endsWith(', done.')).join('\n');
}
