import { once } from 'node:events';
import { expect, test } from 'vitest';
import { processExists, startDetachedProcess, waitForProcessExit } from './processes.js';

test('waits for a process to go, but not for ever', async () => {
  const child = await startDetachedProcess(process.execPath, ['-e', 'setInterval(() => {}, 1e6)']);
  const pid = child.pid ?? 0;
  expect(processExists(pid)).toBe(true);
  expect(await waitForProcessExit(pid, { timeoutMs: 20, pollMs: 5 })).toBe(false);
  const exited = once(child, 'exit');
  child.kill();
  await exited;
  expect(await waitForProcessExit(pid, { timeoutMs: 0, pollMs: 5 })).toBe(true);
});

test('tells when a program cannot be started', async () => {
  await expect(startDetachedProcess('/nowhere/corvane', [])).rejects.toMatchObject({
    code: 'ENOENT',
  });
});
