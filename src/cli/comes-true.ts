import { setTimeout as wait } from 'node:timers/promises';

interface Patience {
  readonly timeoutMs: number;
  readonly intervalMs: number;
}

/** Asks again and again until the answer is yes, or the time is up. */
export async function comesTrue(
  ask: () => Promise<boolean>,
  { timeoutMs, intervalMs }: Patience,
): Promise<boolean> {
  const end = performance.now() + timeoutMs;
  while (performance.now() < end) {
    await wait(intervalMs);
    if (await ask()) return true;
  }
  return false;
}
