import type { Route } from 'playwright';
import { expect, test } from 'vitest';
import { openWorkbench } from './workbench.js';

const PARTS = 1500;
/** Six lines each; the heading, the text and two items have a number. */
const LONG = Array.from(
  { length: PARTS },
  (_, index) => `## Part ${index}\n\nSome text.\n\n- one\n- two\n`,
).join('');
const LAST_LINE = PARTS * 6;

const FILES = { 'README.md': '# Short\n\n[long](long.md)\n', 'long.md': LONG };

test('a long document is whole wherever the reader wants to go', async () => {
  const { page, origin, errors } = await openWorkbench({ files: FILES, address: '/?file=long.md' });
  await page.waitForSelector('#document-content h2');
  await expect.poll(() => page.locator('.outline-link').count()).toBe(PARTS);

  await page.click(`[data-outline-target="part-${PARTS - 1}"]`);
  const lastHeading = page.locator(`#part-${PARTS - 1}`);
  await expect.poll(() => lastHeading.boundingBox()).toMatchObject({ height: expect.any(Number) });

  // Beside the number, not on it.
  const item = page.locator(`[data-source-list-line="${LAST_LINE}"]`);
  const number = page.locator(`[data-source-line="${LAST_LINE}"]`);
  await number.waitFor();
  const place = await item.boundingBox();
  const column = await number.boundingBox();
  await page.mouse.click((column?.x ?? 0) - 4, (place?.y ?? 0) + (place?.height ?? 0) / 2);
  await page.waitForSelector(`.is-selected[data-source-line="${LAST_LINE}"]`);

  const line = LAST_LINE / 2 - 5;
  await page.goto(`${origin}/?file=long.md#L${line}`);
  const selected = page.locator(`.is-selected[data-source-line="${line}"]`);
  await selected.waitFor();
  expect((await selected.boundingBox())?.y).toBeLessThan(200);
  expect(errors).toEqual([]);
});

test('Tab and print find all of a long document, the next document nothing of it', async () => {
  const { page } = await openWorkbench({ files: FILES, address: '/?file=long.md' });
  const numbers = page.locator('.source-line-button');
  await page.waitForSelector('#document-content h2');
  await expect.poll(() => numbers.count()).toBeLessThan(PARTS * 4);
  await page.evaluate(() => window.dispatchEvent(new Event('beforeprint')));
  await expect.poll(() => page.locator('#document-content h2').count()).toBe(PARTS);
  await expect.poll(() => page.locator('.document-part.is-postponed').count()).toBe(0);

  await page.click('[data-tree-path="README.md"]');
  await page.waitForSelector('#document-content h1');
  await page.click('text=long');
  await page.waitForSelector('#document-content h2');
  await page.keyboard.press('Tab');
  await expect.poll(() => numbers.count()).toBe(PARTS * 4);

  await page.click('[data-tree-path="README.md"]');
  await page.waitForSelector('#document-content h1');
  await page.click('text=long');
  await page.waitForSelector('#document-content h2');
  await page.click('[data-tree-path="README.md"]');
  await page.waitForSelector('#document-content h1');
  await page.waitForTimeout(300);
  await expect.poll(() => page.locator('#document-content h2').count()).toBe(0);
});

test('a long document waits while the next one is on its way, and goes on when that fails', async () => {
  const { page } = await openWorkbench({ files: FILES });
  await page.click('text=long');
  await page.waitForSelector('.document-part.is-postponed', { state: 'attached' });
  const held = new Promise<Route>((resolve) => {
    void page.route('**/api/document?*README.md*', resolve);
  });
  const postponed = page.locator('.document-part.is-postponed');
  await page.click('[data-tree-path="README.md"]');
  const question = await held;
  const count = await postponed.count();
  expect(count).toBeGreaterThan(0);
  await page.waitForTimeout(200);
  expect(await postponed.count()).toBe(count);
  await question.abort();
  await expect.poll(() => postponed.count()).toBeLessThan(count);
});

test('paper has every row and every column of a table, and breaks no word that fits', async () => {
  const row = (text: string) => Array(24).fill(text);
  const wide = ['Column', '---', 'a harbour'].map((text) => `|${row(text).join('|')}|`).join('\n');
  const { page } = await openWorkbench({
    files: {
      'README.md': `${wide}\n\n| Day | Cost | Address |\n| --- | --- | --- |\n| 2026-01-01 | 1 234,50 € | ${'long'.repeat(99)} |\n`,
      'large.csv': `${row('2026-01-01').join()}\n`.repeat(1000),
    },
  });
  const cells = page.locator('#document-content :is(th, td)');
  for (const [file, head, count] of [
    ['README.md', 'Column', 54],
    ['large.csv', '2026-01-01', 24_000],
  ] as const) {
    await page.emulateMedia({ media: 'screen' });
    await page.setViewportSize({ width: 1280, height: 900 });
    await page.click(`[data-tree-path="${file}"]`);
    await page.waitForSelector(`#document-content th:text-is("${head}")`);
    await page.evaluate(() => window.dispatchEvent(new Event('beforeprint')));
    await expect.poll(() => cells.count()).toBe(count);
    await page.emulateMedia({ media: 'print' });
    await page.setViewportSize({ width: 718, height: 900 });
    const places = await cells.evaluateAll((all) =>
      all.map((cell) => {
        const range = new Range();
        range.selectNodeContents(cell);
        const lines = range.getClientRects().length;
        return {
          right: cell.getBoundingClientRect().right,
          isBroken: lines > 1,
          text: cell.textContent,
        };
      }),
    );
    expect(Math.max(...places.map(({ right }) => right))).toBeLessThanOrEqual(719);
    const broken = places.filter(({ text, isBroken }) => isBroken && !/long|harbour/.test(text));
    expect(broken).toEqual([]);
  }
});

test('a high picture fits on a page of paper, and a file of HTML has a whole one', async () => {
  const picture = '<svg xmlns="http://www.w3.org/2000/svg" width="600" height="3000"/>';
  const { page } = await openWorkbench({
    files: { 'README.md': '![High](a.svg)\n', 'a.svg': picture, 'b.html': '<p>Report</p>' },
  });
  await page.setViewportSize({ width: 718, height: 1000 });
  for (const [file, shown] of [
    ['README.md', '.tessen-image-frame img'],
    ['a.svg', '.file-preview-image img'],
    ['b.html', '.file-preview-frame'],
  ] as const) {
    await page.emulateMedia({ media: 'screen' });
    await page.locator(`[data-tree-path="${file}"]`).dispatchEvent('click');
    await page.waitForSelector(shown, { state: 'attached' });
    await page.emulateMedia({ media: 'print' });
    const height = async () => (await page.locator(shown).boundingBox())?.height ?? 0;
    await expect.poll(height).toBeGreaterThan(800);
    expect(await height()).toBeLessThanOrEqual(1000);
  }
});
