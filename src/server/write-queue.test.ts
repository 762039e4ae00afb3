import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { queueWrite } from './write-queue.js';

test('writes wait for earlier ones to the same path, around it or in it, also after a failure', async () => {
  const log: string[] = [];
  const write = (name: string, ...paths: string[]) =>
    queueWrite(paths, async () => {
      log.push(name);
      await wait(name === 'file' ? 20 : 0);
      log.push(`${name} ends`);
      if (name === 'file') throw new Error('disk full');
      return name;
    });
  const first = write('file', '/notes/a.md');
  const others = [
    write('same file', '/notes/a.md'),
    write('worktree', '/notes'),
    write('file in it', '/notes/b.md', '/elsewhere/b.md'),
    write('neighbour', '/notes-2/a.md'),
  ];

  await expect(first).rejects.toThrow('disk full');
  expect(await Promise.all(others)).toHaveLength(4);
  expect(log).toEqual([
    'file',
    'neighbour',
    'neighbour ends',
    'file ends',
    'same file',
    'same file ends',
    'worktree',
    'worktree ends',
    'file in it',
    'file in it ends',
  ]);
});
