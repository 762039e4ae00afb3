import type { Workbench } from '../e2e/start-workbench.js';
import { type Benchmark, medianTime } from './benchmark.js';
import { largeRepository } from './support/large-repository.js';
import { MANY_NOTES, withWorkbench } from './support/open-workbench.js';

/** From a change of the search box to the painted tree, for one search after the other. */
async function searchTimes({ page }: Workbench, searches: readonly string[]): Promise<number[]> {
  return page.evaluate(async (texts) => {
    const box = document.querySelector<HTMLInputElement>('#tree-filter');
    const times: number[] = [];
    for (const text of texts) {
      if (box) box.value = text;
      const begin = performance.now();
      box?.dispatchEvent(new Event('input'));
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      times.push(performance.now() - begin);
      await new Promise((resolve) => setTimeout(resolve, 100));
    }
    return times;
  }, searches);
}

export const searchTree: Benchmark = {
  name: 'From a letter in the search box to its matches among 20,000 documents',
  goal: 'under 50 ms, each of them',
  async measure() {
    return withWorkbench({ files: MANY_NOTES }, async (workbench) => {
      await workbench.page.click('#tree-filter');
      await workbench.page.waitForTimeout(300);
      const word = 'note 19';
      const typed = Array.from(word, (_, index) => word.slice(0, index + 1));
      const slowest = Math.max(...(await searchTimes(workbench, [...typed, '', ...typed])));
      return { result: `${slowest.toFixed(0)} ms at worst`, ok: slowest < 50 };
    });
  },
};

export const filterDocuments: Benchmark = {
  name: 'What 5,000 documents can be filtered by, asked again',
  goal: 'under 150 ms',
  async measure() {
    const { address } = await largeRepository();
    const ask = async () => (await fetch(`${address}/api/frontmatter-facets`)).arrayBuffer();
    const time = await medianTime(ask, 7);
    return { result: `${time.toFixed(0)} ms`, ok: time < 150 };
  },
};
