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
        // The words of the loading screen were painted too, but they are gone by now.
        const painted = list.getEntries().filter((entry) => 'element' in entry && entry.element);
        const last = painted.at(-1);
        if (last) resolve(last.startTime);
      }).observe({ type: 'largest-contentful-paint', buffered: true });
    });
    const begin = performance.timeOrigin;
    const first = performance.getEntriesByType('paint')[0]?.startTime ?? 0;
    return { begin, first: begin + first, readable: begin + readable };
  });
}
