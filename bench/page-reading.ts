import type { Page } from 'playwright';
import type { Benchmark } from './benchmark.js';
import { LARGE_DOCUMENT } from './support/large-document.js';
import { MANY_NOTES, watchLongTasks, withWorkbench } from './support/open-workbench.js';

function least(values: readonly number[]): number {
  return Math.min(...values);
}

const named = (file: string) => `# ${file}\n\n${LARGE_DOCUMENT}`;

/** From the click on a file to the frame that shows its document. */
async function openFromTree(page: Page, file: string): Promise<number> {
  return page.evaluate(async (path) => {
    const row = document.querySelector<HTMLElement>(`[data-tree-path="${path}"]`);
    const begin = performance.now();
    row?.click();
    const isShown = () => document.querySelector('#document-content h1')?.textContent === path;
    const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));
    while (!isShown()) await nextFrame();
    // The frame is painted between its callbacks and the next task.
    await new Promise((resolve) => setTimeout(resolve));
    return performance.now() - begin;
  }, file);
}

export const openDocument: Benchmark = {
  name: 'From the click in the tree to the painted document of 100 KB',
  goal: 'under 130 ms',
  async measure() {
    const files = { 'README.md': 'x', 'a.md': named('a.md'), 'b.md': named('b.md') };
    const times = await withWorkbench({ files }, async ({ page }) => {
      const measured: number[] = [];
      for (const file of ['a.md', 'b.md', 'a.md', 'b.md', 'a.md', 'b.md']) {
        measured.push(await openFromTree(page, file));
        // A reader lets the page finish the document.
        await page.waitForTimeout(500);
      }
      return measured;
    });
    return { result: `${least(times).toFixed(0)} ms at best`, ok: least(times) < 130 };
  },
};

export const drawDiagrams: Benchmark = {
  name: 'Longest task while 30 flowcharts of ten nodes are drawn',
  goal: 'at most 200 ms',
  async measure() {
    const edges = Array.from({ length: 9 }, (_, node) => `n${node}[Step ${node}] --> n${node + 1}`);
    const diagram = (index: number) =>
      `## ${index}\n\n\`\`\`mermaid\nflowchart LR\n${edges.join('\n')}\nn9 --> x${index}\n\`\`\`\n\n`;
    const files = {
      'README.md': 'x',
      'one.md': diagram(0),
      'all.md': Array.from({ length: 30 }, (_, index) => diagram(index)).join(''),
    };
    const longest = await withWorkbench({ files }, async ({ page }) => {
      const drawn = (count: number) =>
        page.waitForFunction(
          (all) => document.querySelectorAll('[data-mermaid-state="ready"]').length === all,
          count,
          { timeout: 120_000 },
        );
      // The first diagram of a page loads the renderer.
      await page.click('[data-tree-path="one.md"]');
      await drawn(1);
      const longestTask = await watchLongTasks(page);
      await page.click('[data-tree-path="all.md"]');
      await drawn(30);
      return longestTask();
    });
    return { result: `${longest.toFixed(0)} ms`, ok: longest <= 200 };
  },
};

export const redrawTree: Benchmark = {
  name: 'Drawing a tree of 20,000 files after one change in Git',
  goal: 'under 50 ms',
  async measure() {
    const longest = await withWorkbench({ files: MANY_NOTES }, async ({ page, write }) => {
      const longestTask = await watchLongTasks(page);
      await page.click('[data-tree-path="folder-0"]');
      await write('folder-0/note-0.md', '# Changed\n');
      await page.waitForSelector('[data-tree-path="folder-0/note-0.md"] .git-change-badge');
      return longestTask();
    });
    const result = longest === 0 ? 'under 50 ms' : `${longest.toFixed(0)} ms`;
    return { result, ok: longest < 50 };
  },
};

export const memoryOfReading: Benchmark = {
  name: 'Memory of the page after 100 documents against the first ten',
  goal: 'no growth (at most 1.1 times)',
  async measure() {
    const names = Array.from({ length: 10 }, (_, index) => `note-${index}.md`);
    const files = Object.fromEntries(names.map((name) => [name, named(name)]));
    const [early, late] = await withWorkbench({ files }, async ({ page }) => {
      const session = await page.context().newCDPSession(page);
      const usedMemory = async () => {
        await session.send('HeapProfiler.collectGarbage');
        return (await session.send('Runtime.getHeapUsage')).usedSize;
      };
      const readAll = async () => {
        for (const name of names) await openFromTree(page, name);
      };
      await readAll();
      const afterTen = await usedMemory();
      for (let round = 1; round < 10; round += 1) await readAll();
      return [afterTen, await usedMemory()] as const;
    });
    const megabytes = (bytes: number) => `${(bytes / 1024 ** 2).toFixed(1)} MB`;
    return {
      result: `${(late / early).toFixed(2)} times (${megabytes(late)} against ${megabytes(early)})`,
      ok: late / early <= 1.1,
    };
  },
};
