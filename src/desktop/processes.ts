import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import { textProperty } from '../server/external-command.js';

export function processExists(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    // It belongs to somebody else.
    return textProperty(error, 'code') === 'EPERM';
  }
}

export interface ExitPatience {
  readonly timeoutMs: number;
  readonly pollMs: number;
}

/** Answers whether the process was gone in time. */
export async function waitForProcessExit(
  pid: number,
  { timeoutMs, pollMs }: ExitPatience,
): Promise<boolean> {
  const end = performance.now() + timeoutMs;
  while (processExists(pid)) {
    if (performance.now() >= end) return false;
    await wait(pollMs);
  }
  return true;
}

interface DetachedProcessOptions {
  readonly cwd?: string;
  readonly env?: NodeJS.ProcessEnv;
}

/** Starts a program that outlives this one; rejects when it cannot be started. */
export async function startDetachedProcess(
  program: string,
  args: readonly string[],
  options: DetachedProcessOptions = {},
): Promise<ChildProcess> {
  const child = spawn(program, args, { ...options, detached: true, stdio: 'ignore' });
  await once(child, 'spawn');
  child.unref();
  return child;
}
