import type { Browser } from 'playwright';
import type { Benchmark } from './benchmark.js';
import { withWorkbench } from './support/open-workbench.js';
import { paintTimesOf } from './support/paint-times.js';

const DOCUMENT = `# Plan\n\n${'What the team wants to reach this year, and in which order. '.repeat(20)}`;

async function paintTimes(browser: Browser, address: string) {
  const context = await browser.newContext({ viewport: { width: 1440, height: 900 } });
  const page = await context.newPage();
  // Chromium fills a new window with hundreds of scripts of its own first.
  await page.waitForTimeout(1000);
  await page.goto(address);
  const { begin, first, readable } = await paintTimesOf(page);
  await context.close();
  return { first: first - begin, readable: readable - begin };
}

/** Of several starts, each in a browser that knows nothing of the page yet. */
async function fastestTimes(browser: Browser, address: string) {
  const times = [await paintTimes(browser, address)];
  while (times.length < 5) times.push(await paintTimes(browser, address));
  return {
    first: Math.min(...times.map(({ first }) => first)),
    readable: Math.min(...times.map(({ readable }) => readable)),
  };
}

export const pageStart: Benchmark = {
  name: 'From the address to a document that can be read',
  goal: 'under 400 ms',
  async measure() {
    return withWorkbench({ files: { 'README.md': DOCUMENT } }, async ({ browser, origin }) => {
      const { first, readable } = await fastestTimes(browser, `${origin}/?file=README.md`);
      const empty = await fastestTimes(browser, 'data:text/html,<p>text');
      const details = `first paint ${first.toFixed(0)} ms, of an empty page ${empty.first.toFixed(0)} ms`;
      return { result: `${readable.toFixed(0)} ms (${details})`, ok: readable < 400 };
    });
  },
};
