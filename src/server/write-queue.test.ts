import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { queueWrite } from './write-queue.js';

test('writes to one path run one after another, also after a failure; other paths do not wait', async () => {
  const log: string[] = [];
  const write = (name: string, delay: number) => async () => {
    log.push(`${name} begins`);
    await wait(delay);
    log.push(`${name} ends`);
    if (name === 'first') throw new Error('disk full');
    return name;
  };
  const first = queueWrite('/a', write('first', 20));
  const second = queueWrite('/a', write('second', 0));
  const other = queueWrite('/b', write('other', 0));

  await expect(first).rejects.toThrow('disk full');
  await expect(second).resolves.toBe('second');
  await other;
  expect(log.indexOf('second begins')).toBeGreaterThan(log.indexOf('first ends'));
  expect(log.indexOf('other ends')).toBeLessThan(log.indexOf('first ends'));
});
