import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { openWorkbench } from './workbench.js';

async function listenTo(page: Page) {
  const session = await page.context().newCDPSession(page);
  return async (role: string) => {
    const { nodes } = await session.send('Accessibility.getFullAXTree');
    return nodes
      .filter((node) => node.role?.value === role)
      .map(({ name, description }) => [name?.value, description?.value]);
  };
}

test('who hears the page learns what others see', async () => {
  const { page, write } = await openWorkbench({ files: { 'README.md': '# Notes\n\n## Ships\n' } });
  const heard = await listenTo(page);
  await write('README.md', '# Notes\n\n## Boats\n');
  await page.click('[data-sidebar-tab="sync"]');
  await expect
    .poll(() => heard('button'))
    .toContainEqual(['README.md，Notes，Editable document', 'Modified']);
  const current = page.locator('[aria-current]');
  await page.click('.outline-link:has-text("Boats")');
  await expect
    .poll(() => current.allInnerTexts())
    .toEqual(['README.md', 'README.md\nNotes\nM', 'Boats']);

  await page.click('#mode-live');
  await expect.poll(() => heard('textbox')).toContainEqual(['Source editor', undefined]);

  await page.click('[data-tree-path="README.md"]', { button: 'right' });
  await page.keyboard.press('End');
  await page.keyboard.press('Enter');
  await expect
    .poll(() => heard('dialog'))
    .toEqual([['Delete file', expect.stringContaining('Delete “README.md” directly')]]);
});

test('who hears a document hears its words, and reads on after each step', async () => {
  const lines = 'A line.\n\n'.repeat(40);
  const files = { 'README.md': `[Ships](ships.md)\n\n${lines}`, 'ships.md': `[Boats](boats.md)\n` };
  const { page } = await openWorkbench({ files });
  const heard = await listenTo(page);
  const content = page.locator('#document-content');
  const numbers = async () => {
    const names = (await heard('button')).map(([name]) => String(name));
    return names.filter((name) => name.startsWith('Select line'));
  };
  await page.waitForSelector('[data-source-line="3"]');
  expect(await numbers()).toEqual([]);
  await content.focus();
  await page.keyboard.press('Tab');
  expect(await numbers()).toEqual(['Select line 1']);

  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await expect.poll(() => heard('region')).toContainEqual(['ships.md', undefined]);
  await page.focus('text=Boats');
  await page.keyboard.press('Control+[');
  await expect.poll(() => heard('region')).toContainEqual(['README.md', undefined]);
  await page.keyboard.press('PageDown');
  await expect.poll(() => content.evaluate(({ scrollTop }) => scrollTop)).toBeGreaterThan(0);

  await page.keyboard.press('Control+k');
  await page.keyboard.press('Alt+3');
  await expect.poll(() => page.locator(':focus').innerText()).toBe('Sync');
});
