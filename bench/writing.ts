import { watch } from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright';
import type { Workbench } from '../e2e/start-workbench.js';
import type { Benchmark } from './benchmark.js';
import { LARGE_DOCUMENT } from './support/large-document.js';
import { watchLongTasks, withWorkbench } from './support/open-workbench.js';

const SAVE_DELAY_MS = 500;

function withWriter<Result>(
  mode: 'source' | 'live',
  use: (workbench: Workbench) => Promise<Result>,
): Promise<Result> {
  return withWorkbench({ files: { 'README.md': LARGE_DOCUMENT } }, async (workbench) => {
    await workbench.page.click(`#mode-${mode}`);
    await workbench.page.click('.cm-line:has-text("Some")');
    await workbench.page.waitForTimeout(1000);
    return use(workbench);
  });
}

/** Has the page note when it hears of a key, by the clock that it shares with this process. */
async function noteKeys(page: Page): Promise<void> {
  await page.evaluate(() => {
    const note = () => {
      const time = performance.timeOrigin + performance.now();
      document.documentElement.dataset['lastKey'] = String(time);
    };
    document.addEventListener('keydown', note, { capture: true });
  });
}

export const saveText: Benchmark = {
  name: 'From the last key to the file of 100 KB on disk, beyond the save delay',
  goal: 'under 20 ms',
  async measure() {
    const times = await withWriter('source', async ({ page, root }) => {
      const measured: number[] = [];
      await noteKeys(page);
      for (let round = 0; round < 8; round += 1) {
        const written = new Promise<number>((resolve) => {
          const watcher = watch(path.join(root, 'README.md'), () => {
            watcher.close();
            resolve(performance.timeOrigin + performance.now());
          });
        });
        await page.keyboard.press('x');
        const end = await written;
        const pressed = await page.evaluate(() =>
          Number(document.documentElement.dataset['lastKey']),
        );
        measured.push(end - pressed - SAVE_DELAY_MS);
        await page.waitForTimeout(500);
      }
      return measured;
    });
    const best = Math.min(...times);
    return { result: `${best.toFixed(0)} ms at best`, ok: best < 20 };
  },
};

/** The longest time that the page was busy while somebody typed through several saves. */
async function longestTaskOfTyping(page: Page): Promise<number> {
  const longestTask = await watchLongTasks(page);
  for (let round = 0; round < 4; round += 1) {
    await page.keyboard.press('x');
    await page.waitForTimeout(SAVE_DELAY_MS);
    await page.keyboard.type('while it is saved', { delay: 20 });
  }
  return longestTask();
}

function typingThroughSaves(mode: 'source' | 'live'): Benchmark {
  return {
    name: `Typing in ${mode} mode while 100 KB are saved, read again and drawn`,
    goal: 'no frame over 50 ms',
    async measure() {
      const longest = await withWriter(mode, ({ page }) => longestTaskOfTyping(page));
      const result = longest === 0 ? 'under 50 ms' : `${longest.toFixed(0)} ms`;
      return { result, ok: longest <= 50 };
    },
  };
}

export const typeInSource = typingThroughSaves('source');
export const typeInLive = typingThroughSaves('live');
