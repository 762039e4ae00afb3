import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { openWorkbench } from './workbench.js';

const FILES = {
  'README.md': '# Team notes\n\nSee [the plan](docs/plan.md).\n',
  'docs/plan.md': '# Plan\n',
};

test('a file is made, renamed with its links, and deleted from the menus', async () => {
  const { page, root } = await openWorkbench({ files: FILES });
  const confirm = page.locator('#app-dialog-confirm');
  await page.click('summary:has-text("docs")', { button: 'right' });
  await page.click('[data-file-action="new-document"]');
  await page.fill('[data-dialog-field="name"]', 'plan');
  await confirm.click();
  // A name that is taken comes back with the reason.
  await page.waitForFunction(() =>
    document.querySelector('#app-dialog-message')?.textContent?.includes('\n'),
  );
  await page.fill('[data-dialog-field="name"]', 'Hiring');
  await confirm.click();
  await page.waitForSelector('.document-tab.is-active:has-text("Hiring.md")');
  await page.waitForSelector('.cm-content:focus');
  await page.keyboard.type('We look for Eve.');
  await expect
    .poll(() => readFile(path.join(root, 'docs/Hiring.md'), 'utf8'))
    .toBe('# Hiring\n\nWe look for Eve.');

  const row = page.locator('[data-tree-path="docs/plan.md"]');
  await row.focus();
  await page.keyboard.press('F2');
  await page.waitForSelector('#app-dialog-input:focus');
  // The ending is not typed over.
  await page.keyboard.type('budget');
  await confirm.click();
  await page.waitForSelector('#app-dialog-message:has-text("1 incoming reference")');
  // The keyboard stays on the file, which is lit for a moment only.
  const lit = '[data-tree-path="docs/budget.md"].has-operation-feedback:focus';
  await Promise.all([page.waitForSelector(lit), confirm.click()]);
  expect(await readFile(path.join(root, 'README.md'), 'utf8')).toContain('(docs/budget.md)');

  await page.click('[data-tree-path="docs/Hiring.md"]', { button: 'right' });
  await page.keyboard.press('End');
  await page.keyboard.press('Enter');
  await confirm.click();
  await page.waitForSelector('.document-tab.is-active:has-text("README.md")');
  expect(existsSync(path.join(root, 'docs/Hiring.md'))).toBe(false);
});

test('what is typed while a file gets another name goes to the new one', async () => {
  const { page, root } = await openWorkbench({ files: FILES, address: '/?file=docs/plan.md' });
  await page.keyboard.press('Control+s');
  await page.waitForSelector('.cm-content');
  await page.route('**/api/rename-file?*', async (route) => {
    await new Promise((resolve) => void setTimeout(resolve, 300));
    await route.continue();
  });
  await page.click('[data-tree-path="docs/plan.md"]', { button: 'right' });
  await page.click('[data-file-action="rename-file"]');
  // A document stays one where its new name says no other type.
  await page.fill('#app-dialog-input', ' budget 1.2');
  await page.click('#app-dialog-confirm');
  await page.waitForSelector('#app-dialog-message:has-text("1 incoming reference")');
  await page.click('#app-dialog-confirm');
  await page.click('.cm-line');
  await page.keyboard.press('Control+End');
  await page.keyboard.type('More.');
  await page.waitForSelector('.document-tab.is-active:has-text("budget 1.2.md")');
  await expect
    .poll(() => readFile(path.join(root, 'docs/budget 1.2.md'), 'utf8'))
    .toBe('# Plan\nMore.');
  expect(existsSync(path.join(root, 'docs/plan.md'))).toBe(false);
});

test('every command has its keys, and an open menu comes first', async () => {
  const { page } = await openWorkbench({ files: FILES });
  const press = (keys: string) => page.keyboard.press(keys);
  await press('Control+b');
  await expect.poll(() => page.locator('#workspace-sidebar').isVisible()).toBe(false);
  await press('Control+k');
  await page.keyboard.type('plan');
  await press('Enter');
  await page.waitForSelector('#document-content h1:text-is("Plan")');
  await press('Control+[');
  await page.waitForSelector('#document-content h1:text-is("Team notes")');
  await press('Alt+2');
  await page.waitForSelector('#sidebar-tab-favorites.is-active');
  await press('Control+d');
  await page.click('[data-tree-path="README.md"]', { button: 'right' });
  await press('Control+Enter');
  const tabs = page.locator('.document-tab');
  await tabs.nth(1).waitFor();
  await press('Control+w');
  await tabs.nth(1).waitFor({ state: 'detached' });
  await press('Control+Shift+?');
  await page.waitForSelector('#app-dialog kbd:text-is("Command+Shift+C")');
  // Keys belong to the dialog, also after a click on its text.
  await page.click('#app-dialog-title');
  await press('Control+w');
  // Also when they go past its end.
  await press('Shift+Tab');
  await page.waitForSelector('.shortcuts-reference:focus');
  const scrolled = () => page.$eval('#app-dialog-content', ({ scrollTop }) => scrollTop);
  await press('End');
  await expect.poll(scrolled).toBeGreaterThan(0);
  await press('Tab');
  await page.waitForSelector('#app-dialog-close:focus');
  await press('Escape');
  await press('Control+Shift+?');
  expect(await scrolled()).toBe(0);
  await press('Escape');
  await expect.poll(() => page.locator('#app-dialog').isVisible()).toBe(false);
  await page.click('#document-actions-more');
  await expect
    .poll(() => page.getAttribute('#document-actions-more', 'aria-expanded'))
    .toBe('true');
  await press('Escape');
  await expect
    .poll(() => page.getAttribute('#document-actions-more', 'aria-expanded'))
    .toBe('false');
});
