import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { type DrivenBrowser, findCommand, press } from './driven-browser.js';
import { startFirefox } from './driven-firefox.js';
import { startWebKit } from './driven-webkit.js';
import { addOrigin, moveToCodeHost } from './remote.js';
import { serveRepository } from './start-workbench.js';

const BROWSERS = [
  { name: 'Firefox', commands: ['firefox-esr'], start: startFirefox },
  { name: 'WebKitGTK', commands: ['WebKitWebDriver', 'Xvfb'], start: startWebKit },
];

async function goThroughMainRoads(browser: DrivenBrowser): Promise<void> {
  const served = await serveRepository({
    'README.md': '# Team notes\n\nRead the [plan](plan.md).\n',
    'plan.md': '# Plan\n\nWrite **more words**.\n',
  });
  onTestFinished(served.close);
  await moveToCodeHost(served, await addOrigin(served));
  const saved = () => readFile(path.join(served.root, 'plan.md'), 'utf8');
  const textOf = (selector: string) =>
    browser.read(`document.querySelector('${selector}')?.innerText`);

  await browser.open(served.origin);
  await press(browser, '#document-content a');
  await expect.poll(() => textOf('#document-content h1')).toBe('Plan');

  await browser.typeWithControl('f');
  await browser.type('words');
  await expect.poll(() => textOf('#document-search-count')).toBe('1 / 1');
  const word = "document.querySelector('#document-content strong')";
  const mark = "'::highlight(tessen-document-search-active)'";
  const colour = await browser.read(`getComputedStyle(${word}, ${mark}).backgroundColor`);
  expect(colour).toBe('rgb(255, 191, 92)');
  await press(browser, '#document-search-close');

  await press(browser, '#document-content strong');
  await browser.typeWithControl('a');
  const selected = await browser.read('getSelection().toString()');
  expect(selected).toContain('Write more words.');
  // The numbers of the lines are not copied.
  expect(selected).not.toMatch(/\d/);

  await press(browser, '#mode-source');
  await press(browser, '.cm-line:last-child');
  await browser.type('In Source. ');
  await expect.poll(saved).toContain('\nIn Source. ');
  await press(browser, '#mode-live');
  await press(browser, '.cm-line:last-child');
  await browser.type('In Live.');
  await expect.poll(saved).toContain('In Live.');

  await press(browser, '#copy-share-link');
  await press(browser, '#app-dialog-confirm');
  await expect.poll(() => textOf('#copy-toast')).toBe('Published and copied share link');
  expect(await served.git('show', 'origin/main:plan.md')).toContain('In Live.');
  await press(browser, '.cm-line:last-child');
  await browser.typeWithControl('v');
  await press(browser, '#app-dialog-confirm');
  await expect.poll(saved).toMatch(/In Live\.\[.+\]\(https:.+\)/);
}

for (const { name, commands, start } of BROWSERS) {
  const missing = commands.filter((command) => !findCommand(command));
  const isLeftOut = missing.length > 0;
  if (isLeftOut) console.warn(`${name} is left out: there is no ${missing.join(' and no ')}.`);
  test.skipIf(isLeftOut)(`the main roads in ${name}`, async () => {
    await goThroughMainRoads(await start());
  });
}
