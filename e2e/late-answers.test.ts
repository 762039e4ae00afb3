import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { openWorkbench } from './workbench.js';

/** The server answers at once, but the page hears of it only when the function is called. */
async function holdNextAnswer(page: Page, address: string): Promise<() => void> {
  let release = () => {};
  const isReleased = new Promise<void>((resolve) => {
    release = resolve;
  });
  const hold = async (route: Parameters<Parameters<Page['route']>[1]>[0]) => {
    const response = await route.fetch();
    await isReleased;
    await route.fulfill({ response });
  };
  await page.route(address, hold, { times: 1 });
  return release;
}

test('letters go where they are typed, whatever arrives meanwhile', async () => {
  const { page } = await openWorkbench({
    files: { 'README.md': '# Notes\n', 'plan.md': '# Plan\n' },
  });
  const search = page.locator('#tree-filter');
  const isTypedInSearch = () => search.evaluate((field) => field === document.activeElement);

  const releaseEditor = await holdNextAnswer(page, '**/source-editor.bundle.js*');
  await page.reload();
  await page.click('#mode-live');
  await search.press('p');
  releaseEditor();
  await page.waitForSelector('#source-editor .cm-content');
  expect(await isTypedInSearch()).toBe(true);

  await page.click('[data-tree-path="plan.md"]', { modifiers: ['Control'] });
  await page.waitForSelector('.document-tab.is-active[data-document-tab-path="plan.md"]');
  const releaseDocument = await holdNextAnswer(page, '**/api/document?*README.md*');
  await page.click('[data-document-tab-path="README.md"] .document-tab-title');
  await search.press('p');
  releaseDocument();
  await page.waitForSelector('.document-tab.is-active[data-document-tab-path="README.md"]');
  expect(await isTypedInSearch()).toBe(true);
});

test('an answer that a later one has overtaken takes nothing out of the tree', async () => {
  const { page } = await openWorkbench({ files: { 'README.md': '# Notes\n' } });
  const makeFolder = async (name: string) => {
    await page.click('#file-tree', { button: 'right', position: { x: 100, y: 300 } });
    await page.click('[data-file-action="new-folder"]');
    await page.fill('#app-dialog-input', name);
    await page.keyboard.press('Enter');
    await page.waitForSelector('#app-dialog', { state: 'hidden' });
  };
  const release = await holdNextAnswer(page, '**/api/tree?*');
  await makeFolder('first');
  await makeFolder('second');
  await page.waitForSelector('#copy-toast:has-text("second")');
  release();
  await page.waitForSelector('#copy-toast:has-text("first")');
  expect(await page.locator('[data-tree-path="second"]').count()).toBe(1);
});
