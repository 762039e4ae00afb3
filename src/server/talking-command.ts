// Git starts others: ssh, hooks, programs that sign. Each may wait for an answer that never comes, and hooks
// leave programs running that never end. So Git runs in a session of its own: nobody can ask in the server's
// terminal, and Ctrl+C there does not break off what the server lets finish.
import {
  type ChildProcessWithoutNullStreams,
  spawn,
  type SpawnOptionsWithoutStdio,
  spawnSync,
} from 'node:child_process';
import { Socket } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import type { ExternalCommandResult } from './external-command.js';

const isWindows = process.platform === 'win32';

/** How long those may still be heard that a program leaves running when it ends. */
const LAST_WORDS_MS = 1000;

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

/** Starts a program in a session of its own. It ends with this one at the latest. */
export function spawnApart(
  command: string,
  args: readonly string[],
  options: SpawnOptionsWithoutStdio,
): ChildProcessWithoutNullStreams {
  // Windows knows no sessions, but gives each hidden window a terminal of its own.
  const child = spawn(command, args, { ...options, detached: !isWindows, windowsHide: true });
  // Where too many files are open it has no streams: callers fail before they can listen.
  child.on('error', () => undefined);
  const { pid } = child;
  if (pid !== undefined) {
    running.add(pid);
    child.on('exit', () => running.delete(pid));
  }
  return child;
}

/** Lets this program end while the other one, or what that one left running, goes on. */
export function letGo(child: ChildProcessWithoutNullStreams): void {
  child.unref();
  for (const stream of [child.stdin, child.stdout, child.stderr]) {
    if (stream instanceof Socket) stream.unref();
  }
}

export interface TalkingOptions {
  readonly cwd: string;
  readonly env: NodeJS.ProcessEnv;
  /** What the program reads from its standard input. */
  readonly input?: string | undefined;
  readonly encoding: BufferEncoding;
  /** How many bytes it may print. */
  readonly outputLimit: number;
  /** For how long it may say nothing; for ever unless given. */
  readonly silenceLimitMs?: number | undefined;
}

/** Fails as `execFile` does. */
export function executeTalking(
  command: string,
  args: readonly string[],
  { input, encoding, outputLimit, silenceLimitMs, ...options }: TalkingOptions,
): Promise<ExternalCommandResult> {
  return new Promise((resolve, reject) => {
    const child = spawnApart(command, args, options);
    child.on('error', reject);
    const { pid } = child;
    if (pid === undefined) return;
    const said = { stdout: '', stderr: '' };
    const fail = (reason: string, details: object = {}) => {
      const message = `Command failed: ${[command, ...args].join(' ')}\n${reason}`;
      const stderr = withoutProgress(said.stderr);
      reject(Object.assign(new Error(message), { ...said, stderr, ...details }));
    };
    const streams = [child.stdout, child.stderr];
    const breakOff = (reason: string, details?: object) => {
      endWithAllItStarted(pid);
      // Who left the group keeps them open.
      for (const stream of streams) stream.destroy();
      fail(reason, details);
    };

    const silence =
      silenceLimitMs &&
      setTimeout(() => {
        breakOff(`Operation timed out: no word for ${silenceLimitMs / 1000} seconds.`);
      }, silenceLimitMs);
    for (const name of ['stdout', 'stderr'] as const) {
      let room = outputLimit;
      child[name].setEncoding(encoding).on('data', (text: string) => {
        if (silence) silence.refresh();
        said[name] += text.slice(0, room);
        room -= Buffer.byteLength(text, encoding);
        if (room >= 0) return;
        const code = 'ERR_CHILD_PROCESS_STDIO_MAXBUFFER';
        breakOff(`${name} is longer than ${outputLimit} bytes.`, { code });
      });
    }
    // A program that ends without reading everything tells the reason by its status.
    child.stdin.on('error', () => undefined).end(input, encoding);

    const end = (code: number | null, signal: NodeJS.Signals | null) => {
      if (code === 0) resolve(said);
      else fail(withoutProgress(said.stderr), { code, signal });
    };
    child.on('close', end);
    child.on('exit', (code, signal) => {
      if (silence) clearTimeout(silence);
      // What a hook left running may keep the streams open for good, and go on writing.
      const hearNoMore = () => {
        for (const stream of streams) stream.removeAllListeners('data').resume();
        letGo(child);
        end(code, signal);
      };
      // After a long task of the server its timers come first, and then what is there to be read.
      void wait(LAST_WORDS_MS, undefined, { ref: false }).then(() => setImmediate(hearNoMore));
    });
  });
}

/** Progress is written over and over into one line, which ends so when the work is done. */
function withoutProgress(text: string): string {
  const lines = text.split(/\r?\n/).map((line) => line.slice(line.lastIndexOf('\r') + 1));
  return lines.filter((line) => !line.trimEnd().endsWith(', done.')).join('\n');
}
