import type { Browser } from 'playwright';
import { startWorkbench } from '../e2e/start-workbench.js';
import type { Benchmark } from './benchmark.js';

const DOCUMENT = `# Plan\n\n${'What the team wants to reach this year, and in which order. '.repeat(20)}`;

interface PaintTimes {
  readonly first: number;
  /** When the largest text was there, which is the document's. */
  readonly readable: number;
}

async function paintTimes(browser: Browser, address: string): Promise<PaintTimes> {
  const context = await browser.newContext({ viewport: { width: 1440, height: 900 } });
  const page = await context.newPage();
  await page.goto(address);
  await page.waitForFunction(() => !document.querySelector('#workbench-loading'));
  const times = await page.evaluate(async () => {
    const readable = await new Promise<number>((resolve) => {
      new PerformanceObserver((list) => {
        resolve(list.getEntries().at(-1)?.startTime ?? 0);
      }).observe({ type: 'largest-contentful-paint', buffered: true });
    });
    return { first: performance.getEntriesByType('paint')[0]?.startTime ?? 0, readable };
  });
  await context.close();
  return times;
}

/** Of several starts, each in a browser that knows nothing of the page yet. */
async function fastestTimes(browser: Browser, address: string): Promise<PaintTimes> {
  const times: PaintTimes[] = [];
  for (let start = 0; start < 5; start += 1) times.push(await paintTimes(browser, address));
  return {
    first: Math.min(...times.map(({ first }) => first)),
    readable: Math.min(...times.map(({ readable }) => readable)),
  };
}

export const pageStart: Benchmark = {
  name: 'From the address to a document that can be read',
  goal: 'under 400 ms',
  async measure() {
    const { browser, origin, close } = await startWorkbench({ files: { 'README.md': DOCUMENT } });
    try {
      const { first, readable } = await fastestTimes(browser, `${origin}/?file=README.md`);
      const empty = await fastestTimes(browser, 'data:text/html,<p>text');
      const details = `first paint ${first.toFixed(0)} ms, of an empty page ${empty.first.toFixed(0)} ms`;
      return { result: `${readable.toFixed(0)} ms (${details})`, ok: readable < 400 };
    } finally {
      await close();
    }
  },
};
