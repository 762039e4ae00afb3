import { cp, readFile, symlink, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { chromium } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { findBrowser } from '../src/desktop/shell/chromium/installed-browsers.js';
import { freePort, PROGRAM, useTerminal } from './terminal.js';

test('after an update the page restarts its server, and what is typed meanwhile is kept', async () => {
  const { root, corvane } = await useTerminal();
  const program = path.join(root, '../program');
  await cp(PROGRAM, program, { recursive: true });
  await symlink(path.join(PROGRAM, '../node_modules'), path.join(program, 'node_modules'));
  const address =
    /http:\S+/.exec(await corvane(`README.md --port ${await freePort()}`, { program }))?.[0] ?? '';
  const browser = await chromium.launch({ executablePath: findBrowser() });
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  await page.goto(address);
  await page.click('#mode-source');
  await page.click('.cm-line');
  await page.keyboard.press('End');

  await writeFile(path.join(program, 'public/new.js'), '');
  await page.keyboard.type(' before');
  const reloaded = page.waitForEvent('load');
  const restarting = page.waitForResponse(/\/api\/restart/);
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  // Who is about to write is not interrupted.
  await page.keyboard.type(' and on and on', { delay: 100 });
  await restarting;
  await page.keyboard.type(' and after');
  await reloaded;
  const text = () => readFile(path.join(root, 'README.md'), 'utf8');
  expect(await text()).toBe('# Notes before and on and on and after\n');
  await page.waitForFunction(() => document.activeElement?.matches('.cm-content'));
  await page.keyboard.type('!');
  await expect.poll(text).toBe('# Notes before and on and on and after!\n');
});
