import { startDetachedProcess } from '../../processes.js';

/** One that has ended and that nobody has asked for yet has no program either. */
const WAIT_AND_START = 'while [ -e "/proc/$0/exe" ]; do sleep 0.1; done; exec "$@"';

/** Starts a program as soon as a process has ended. */
export async function startAfter(
  processId: number,
  command: readonly string[],
  // The own one may have been removed.
  folder = '/',
): Promise<void> {
  const args = ['-c', WAIT_AND_START, String(processId), ...command];
  await startDetachedProcess('/bin/sh', args, { cwd: folder });
}
