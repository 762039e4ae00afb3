import path from 'node:path';
import type { Page } from 'playwright';
import type { Benchmark } from './benchmark.js';
import { withWorkbench } from './support/open-workbench.js';

const ROUNDS = 7;

/** Clicks, and answers how long the page took until it told of the success, without the server. */
async function timeOfPage(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const toast = document.querySelector<HTMLElement>('#copy-toast');
    const button = document.querySelector<HTMLElement>('#git-sync-open');
    if (!toast || !button) throw new Error('The page has no Sync view.');
    toast.hidden = true;
    performance.clearResourceTimings();
    const begin = performance.now();
    const told = new Promise((resolve) => {
      new MutationObserver((_, observer) => {
        if (toast.hidden) return;
        observer.disconnect();
        resolve(undefined);
      }).observe(toast, { attributes: true });
    });
    button.click();
    await told;
    const end = performance.now();
    // The browser notes a request a little after its answer.
    await new Promise((resolve) => setTimeout(resolve, 200));
    const requests = performance.getEntriesByType('resource');
    const sync = requests.find(({ name }) => name.includes('/api/git-sync'));
    if (!sync) throw new Error('Nothing was published.');
    return end - begin - sync.duration;
  });
}

export const syncAndPublish: Benchmark = {
  name: 'From a click on "Sync and publish" to "Sync complete", beyond the server\'s own sync',
  goal: 'under 50 ms',
  async measure() {
    const files = { 'README.md': '# Notes\n' };
    return withWorkbench({ files }, async ({ page, root, git, write }) => {
      const origin = path.join(root, '../origin.git');
      await git('clone', '--quiet', '--bare', '.', origin);
      await git('remote', 'add', 'origin', origin);
      await git('push', '--quiet', '--set-upstream', 'origin', 'main');
      await page.reload();
      await page.click('#sidebar-tab-sync');
      const times: number[] = [];
      for (let round = 0; round < ROUNDS; round += 1) {
        await write('README.md', `# Notes of day ${round}\n`);
        await page.waitForSelector('#git-change-label:text("1 unpublished")');
        await page.waitForSelector('#git-sync-open:enabled:text("Sync and publish")');
        times.push(await timeOfPage(page));
        await page.waitForSelector('#git-sync-open:enabled:text("Check now")');
      }
      const best = Math.min(...times);
      return { result: `${best.toFixed(0)} ms at best`, ok: best < 50 };
    });
  },
};
