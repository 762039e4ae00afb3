import type { Page } from 'playwright';

/** In milliseconds since the epoch. */
export interface PaintTimes {
  /** When the page began to load. */
  readonly begin: number;
  readonly first: number;
  /** When the largest text was there, which is the document's. */
  readonly readable: number;
}

export async function paintTimesOf(page: Page): Promise<PaintTimes> {
  await page.waitForFunction(() => !document.querySelector('#workbench-loading'));
  return page.evaluate(async () => {
    const readable = await new Promise<number>((resolve) => {
      new PerformanceObserver((list) => {
        resolve(list.getEntries().at(-1)?.startTime ?? 0);
      }).observe({ type: 'largest-contentful-paint', buffered: true });
    });
    const begin = performance.timeOrigin;
    const first = performance.getEntriesByType('paint')[0]?.startTime ?? 0;
    return { begin, first: begin + first, readable: begin + readable };
  });
}
