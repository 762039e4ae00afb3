import { rm } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { textProperty } from './external-command.js';

export const HELD_FILE_PATIENCE_MS = process.platform === 'win32' ? 2000 : 0;

/**
 * Moves or deletes files, anew while Windows refuses because another program holds one of them. That is
 * usual there: antivirus programs look at everything new, and a process that has ended lets go of its
 * files a moment later. The step has to look anew at what it found.
 */
export async function whenFree<Result>(
  step: () => Result | Promise<Result>,
  patienceMs = HELD_FILE_PATIENCE_MS,
): Promise<Result> {
  const end = performance.now() + patienceMs;
  for (;;) {
    try {
      return await step();
    } catch (error) {
      const isHeld = ['EACCES', 'EBUSY', 'EPERM'].includes(textProperty(error, 'code'));
      if (!isHeld || performance.now() >= end) throw error;
    }
    await wait(100);
  }
}

/** Deletes a folder of our own. What stays of it does no harm, and what was done with it is done. */
export async function discardFolder(folder: string): Promise<void> {
  await whenFree(() => rm(folder, { recursive: true, force: true })).catch(() => undefined);
}
