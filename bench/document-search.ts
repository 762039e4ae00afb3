import { build } from 'esbuild';
import { chromium } from 'playwright';
import { findBrowser } from '../src/desktop/shell/chromium/installed-browsers.js';
import type { Benchmark } from './benchmark.js';

const MATCHES = 5000;

const BLOCKS = Array.from(
  { length: MATCHES / 5 },
  (_, line) =>
    `<div class="source-block"><div class="source-line-gutter"><button>${line}</button></div>` +
    '<p>A <b>wo</b>rd and <a href="#">another word</a>, words after words, and the last word.</p></div>',
);

const SCRIPT = `
  import { findTextRanges } from './public/document-search.js';
  import { medianTime } from './bench/benchmark.js';
  export const time = () => medianTime(() => {
    const { length } = findTextRanges(document.body, 'word');
    if (length !== ${MATCHES}) throw new Error('Found ' + length + ' matches.');
  }, 75);
`;

export const documentSearch: Benchmark = {
  name: 'Find 5,000 matches in a rendered document',
  goal: 'less than one frame, 16 ms',
  async measure() {
    const script = await build({
      stdin: { contents: SCRIPT, loader: 'ts', resolveDir: process.cwd() },
      bundle: true,
      globalName: 'search',
      write: false,
    });
    const browser = await chromium.launch({ executablePath: findBrowser() });
    try {
      const page = await browser.newPage();
      await page.setContent(BLOCKS.join(''));
      await page.addScriptTag({ content: script.outputFiles[0]?.text ?? '' });
      const time = Number(await page.evaluate('search.time()'));
      return { result: `${time.toFixed(1)} ms`, ok: time < 16 };
    } finally {
      await browser.close();
    }
  },
};
