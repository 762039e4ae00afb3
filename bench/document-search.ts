import { build } from 'esbuild';
import { chromium } from 'playwright';
import { chromiumPath } from '../e2e/chromium.js';
import { type Benchmark, medianTime } from './benchmark.js';

const BLOCKS = Array.from(
  { length: 5000 },
  (_, line) =>
    `<div class="source-block"><div class="source-line-gutter"><button>${line}</button></div>` +
    `<p>A <b>wo</b>rd of the sentence ${line} and <a href="#">a link</a>.</p></div>`,
);

export const documentSearch: Benchmark = {
  name: 'Find 5,000 matches in a rendered document',
  goal: 'less than one frame, 16 ms',
  async measure() {
    const script = await build({
      entryPoints: ['public/document-search.ts'],
      bundle: true,
      format: 'iife',
      globalName: 'search',
      write: false,
    });
    const browser = await chromium.launch({ executablePath: chromiumPath() });
    try {
      const page = await browser.newPage();
      await page.setContent(BLOCKS.join(''));
      await page.addScriptTag({ content: script.outputFiles[0]?.text ?? '' });
      const time = await medianTime(async () => {
        const count = await page.evaluate('search.findTextRanges(document.body, "word").length');
        if (count !== BLOCKS.length) throw new Error(`Found ${String(count)} matches.`);
      }, 75);
      return { result: `${time.toFixed(1)} ms`, ok: time < 16 };
    } finally {
      await browser.close();
    }
  },
};
