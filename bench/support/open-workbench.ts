import type { Page } from 'playwright';
import {
  startWorkbench,
  type Workbench,
  type WorkbenchOptions,
} from '../../e2e/start-workbench.js';

export const MANY_NOTES = Object.fromEntries(
  Array.from({ length: 20_000 }, (_, index) => [
    `folder-${index % 200}/note-${index}.md`,
    `# Note ${index}\n`,
  ]),
);

export async function withWorkbench<Result>(
  options: WorkbenchOptions,
  use: (workbench: Workbench) => Promise<Result>,
): Promise<Result> {
  const workbench = await startWorkbench(options);
  try {
    return await use(workbench);
  } finally {
    await workbench.close();
  }
}

/** The browser itself reports every task that holds the page for more than 50 ms. */
export async function watchLongTasks(page: Page): Promise<() => Promise<number>> {
  await page.evaluate(() => {
    const { dataset } = document.documentElement;
    new PerformanceObserver((list) => {
      const durations = list.getEntries().map(({ duration }) => duration);
      dataset['longestTask'] = String(Math.max(Number(dataset['longestTask'] ?? 0), ...durations));
    }).observe({ entryTypes: ['longtask'] });
  });
  return () => page.evaluate(() => Number(document.documentElement.dataset['longestTask'] ?? 0));
}
