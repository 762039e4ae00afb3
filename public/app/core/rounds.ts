const ignoreFailure = () => undefined;

/**
 * Does the work again and again, but never beside itself: an answer may take longer than the interval.
 * What failed is tried again in the next round.
 */
export function startRounds(work: () => Promise<unknown>, intervalMs: number): number {
  let isRunning = false;
  return window.setInterval(async () => {
    if (isRunning) return;
    isRunning = true;
    await work().catch(ignoreFailure);
    isRunning = false;
  }, intervalMs);
}
