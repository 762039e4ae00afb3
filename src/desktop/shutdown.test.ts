import { expect, test } from 'vitest';
import { completeDesktopShutdown } from './shutdown.js';

test('every step has its turn, whatever fails', async () => {
  const log: string[] = [];
  const steps = [
    async () => {
      await Promise.resolve();
      log.push('window');
    },
    () => {
      throw new Error('no disk');
    },
    () => Promise.reject(new Error('no server')),
    () => log.push('update'),
  ];
  await completeDesktopShutdown(steps, (code) => log.push(`exit ${code}`));
  expect(log).toEqual(['window', 'update', 'exit 0']);
});
