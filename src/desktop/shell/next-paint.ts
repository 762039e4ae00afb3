import { setTimeout as wait } from 'node:timers/promises';

const TWO_FRAMES =
  'new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => done())))';

/** A page that nobody sees may never paint, so this waits a second at most. */
export async function nextPaint(run: (script: string) => Promise<unknown>): Promise<void> {
  await Promise.race([run(TWO_FRAMES).catch(() => undefined), wait(1000)]);
}
