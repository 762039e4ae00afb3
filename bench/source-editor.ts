import { readFile } from 'node:fs/promises';
import { gzipSync } from 'node:zlib';
import * as esbuild from 'esbuild';
import type { Page } from 'playwright';
import { type EditorPage, openEditorPage } from '../e2e/editor-page.js';
import { type Benchmark, timeRatio } from './benchmark.js';
import type { createBareEditor } from './support/bare-editor.js';

const SECTION = `## Part

Some *text* with a [link](other.md), \`code\` and **more text**, as people write it, day after day.

- one item
- another item

| Name | Value |
| --- | --- |
| first | 1 |
| second | 2 |

`;

const KEYS = 100;
const WARM_UP = 10;

const documentOf = (size: number) => SECTION.repeat(Math.ceil(size / SECTION.length));

/** Frames come when they are ready, and not sixty times in a second. */
const UNLIMITED_FRAMES = ['--disable-frame-rate-limit', '--disable-gpu-vsync'];

declare global {
  interface Window {
    bareEditor: typeof createBareEditor;
    keyTimes: number[];
  }
}

async function openBareEditor(doc: string): Promise<EditorPage> {
  const { outputFiles } = await esbuild.build({
    entryPoints: ['bench/support/bare-editor.ts'],
    bundle: true,
    minify: true,
    write: false,
  });
  const opened = await openEditorPage(UNLIMITED_FRAMES);
  await opened.page.addScriptTag({ content: outputFiles[0]?.text ?? '' });
  await opened.page.evaluate((text) => {
    window.editor.destroy();
    window.bareEditor(document.querySelector('.source-editor') ?? document.body, text);
  }, doc);
  return opened;
}

async function openEditor(doc: string, mode: string): Promise<EditorPage> {
  const opened = await openEditorPage(UNLIMITED_FRAMES);
  await opened.page.evaluate(
    ([text, editorMode]) => {
      window.editor.setValue(text);
      window.editor.setDocumentChangeBaseline({ source: text, available: true });
      window.editor.setMode(editorMode);
    },
    [doc, mode] as const,
  );
  return opened;
}

/** Puts the cursor into a paragraph halfway down, and from then on times keys until they are painted. */
async function prepareTyping(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const scroller = document.querySelector('.cm-scroller');
    scroller?.scrollTo(0, scroller.scrollHeight / 2);
    await new Promise((resolve) => setTimeout(resolve, 500));
    window.keyTimes = [];
    const noteTime = () => {
      const begin = performance.now();
      requestAnimationFrame(() => {
        // The frame is painted between its callbacks and the next task.
        setTimeout(() => window.keyTimes.push(performance.now() - begin));
      });
    };
    window.addEventListener('keydown', noteTime, { capture: true });
  });
  await page.click('.cm-line:text("day after day") >> nth=2');
}

/** Types into all pages by turns, so that what else the machine does hits them alike. */
async function timeLetters(pages: readonly Page[]): Promise<readonly number[][]> {
  for (const page of pages) await prepareTyping(page);
  for (let key = 0; key < KEYS + WARM_UP; key += 1) {
    for (const page of pages) {
      await page.keyboard.press('abcdefgh'[key % 8] ?? 'a');
      await page.waitForTimeout(10);
    }
  }
  return Promise.all(
    pages.map((page) => page.evaluate((warmUp) => window.keyTimes.slice(warmUp), WARM_UP)),
  );
}

function middleOf(values: readonly number[]): number {
  return values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)] ?? 0;
}

function typing(size: number, sizeName: string, mode: string, mostRatio: number): Benchmark {
  return {
    name: `From the key press to the painted letter in ${sizeName}, ${mode} mode`,
    goal: `at most ${mostRatio} times the component alone, none over 50 ms`,
    async measure() {
      const doc = documentOf(size);
      const opened = [await openEditor(doc, mode), await openBareEditor(doc)];
      try {
        const [times = [], bareTimes = []] = await timeLetters(opened.map(({ page }) => page));
        const { ratio, text } = timeRatio(middleOf(times), middleOf(bareTimes));
        const slowest = Math.max(...times);
        return {
          result: `${text}, the slowest ${slowest.toFixed(0)} ms`,
          ok: ratio <= mostRatio && slowest < 50,
        };
      } finally {
        for (const { browser } of opened) await browser.close();
      }
    },
  };
}

export const sourceInSmall = typing(100_000, '100 KB', 'source', 1.3);
export const sourceInLarge = typing(1_000_000, '1 MB', 'source', 1.3);
export const liveInSmall = typing(100_000, '100 KB', 'live', 1.5);
export const liveInLarge = typing(1_000_000, '1 MB', 'live', 1.5);

export const switchToLive: Benchmark = {
  name: 'Switching 100 KB to Live mode',
  goal: 'under 100 ms',
  async measure() {
    const { page, browser } = await openEditorPage();
    try {
      const times = await page.evaluate(async (text) => {
        const { editor } = window;
        editor.setValue(text);
        const measured: number[] = [];
        for (let round = 0; round < 7; round += 1) {
          editor.setMode('source');
          await new Promise((resolve) => setTimeout(resolve, 200));
          const begin = performance.now();
          editor.setMode('live');
          await new Promise(requestAnimationFrame);
          await new Promise((resolve) => setTimeout(resolve));
          measured.push(performance.now() - begin);
        }
        return measured;
      }, documentOf(100_000));
      const time = middleOf(times);
      return { result: `${time.toFixed(0)} ms`, ok: time < 100 };
    } finally {
      await browser.close();
    }
  },
};

export const bundleSize: Benchmark = {
  name: 'Size of the source editor as it is loaded',
  goal: 'under 290 KB with gzip',
  async measure() {
    const bundle = await readFile('dist/public/source-editor.bundle.js');
    const kilobytes = (bytes: Buffer) => Math.round(bytes.length / 1000);
    const packed = kilobytes(gzipSync(bundle));
    return { result: `${packed} KB, ${kilobytes(bundle)} KB unpacked`, ok: packed < 290 };
  },
};
