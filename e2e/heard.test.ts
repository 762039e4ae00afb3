import { expect, test } from 'vitest';
import { openWorkbench } from './workbench.js';

test('who hears the page learns what others see', async () => {
  const { page, write } = await openWorkbench({ files: { 'README.md': '# Notes\n\n## Ships\n' } });
  const session = await page.context().newCDPSession(page);
  const heard = async (role: string) => {
    const { nodes } = await session.send('Accessibility.getFullAXTree');
    return nodes
      .filter((node) => node.role?.value === role)
      .map(({ name, description }) => [name?.value, description?.value]);
  };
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
