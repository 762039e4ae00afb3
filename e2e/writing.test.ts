import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { openWorkbench } from './workbench.js';

const FILES = {
  'README.md': '# Notes\r\n\r\nFirst line.\r\nSecond line.\r\n',
  'docs/plan.md': '# Plan\n\nText.\n',
};

test('a writer types in Source and Live, and the file follows', async () => {
  const { page, root } = await openWorkbench({ files: FILES });
  const text = (file: string) => readFile(path.join(root, file), 'utf8');
  await page.waitForSelector('#document-content h1');

  await page.click('#mode-source');
  await page.click('.cm-line:has-text("First line.")');
  await page.keyboard.press('End');
  await page.keyboard.type(' More.');
  await page.waitForSelector('#document-content p:has-text("First line. More.")');
  // Only the line that was edited differs for Git.
  expect(await text('README.md')).toBe('# Notes\r\n\r\nFirst line. More.\r\nSecond line.\r\n');

  await page.click('#mode-live');
  await page.keyboard.type('!');
  await page.click('#mode-preview');
  await page.waitForSelector('#document-content p:has-text("More.!")');
});
