import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { listenWithFallback } from '../src/server/http/listen.js';
import { openWorkbench } from './workbench.js';

test('each word is on the disk soon after it was typed, however long Git takes', async () => {
  const { page, root, git, write } = await openWorkbench({
    files: { 'README.md': '# Notes\n' },
    beforeGit: 'if [ -e .git/slow ]; then sleep 12; fi',
    initScript: () => {
      const ask = window.fetch;
      let questions = 0;
      window.fetch = (...request) => {
        const [url] = request;
        if (typeof url !== 'string' || !url.startsWith('/api/git-status')) return ask(...request);
        questions += 1;
        if (questions > 1) reportError(new Error('Git is asked twice at a time.'));
        return ask(...request).finally(() => {
          questions -= 1;
        });
      };
    },
  });
  await write('.git/slow', '');
  await page.click('#mode-source');
  await page.locator('.cm-content').press('Control+End');
  for (const word of 'We write and Git still looks around'.split(' ')) {
    // Its configuration changes too.
    if (word === 'Git') await git('switch', '--quiet', '--create', 'draft', '--track');
    await page.keyboard.type(`${word} `);
    await expect
      .poll(() => readFile(path.join(root, 'README.md'), 'utf8'), { timeout: 3000 })
      .toContain(`${word} `);
    await page.waitForTimeout(900);
  }
});

test('a remote that says nothing is given up, and the tree goes on meanwhile', async () => {
  const { page, git, write } = await openWorkbench({
    files: { 'README.md': '# Notes\n' },
    initScript: () => {
      const timeout = AbortSignal.timeout.bind(AbortSignal);
      AbortSignal.timeout = (milliseconds) => timeout(milliseconds / 8);
    },
  });
  const listener = createServer();
  onTestFinished(() => void listener.close());
  const port = await listenWithFallback(listener, 0);

  const status = page.locator('#git-remote-status');
  await page.click('#sidebar-tab-sync');
  await expect.poll(() => status.textContent()).toBe('Temporarily unavailable');
  await git('remote', 'add', 'origin', `http://127.0.0.1:${port}/notes.git`);
  await git('commit', '--quiet', '--allow-empty', '-m', 'Go on');
  await expect.poll(() => status.textContent()).toBe('Checking…');
  await write('plan.md', '# Plan\n');
  await page.waitForSelector('[data-tree-path="plan.md"]');
  expect(await status.textContent()).toBe('Checking…');
  await expect.poll(() => status.textContent()).toBe('Temporarily unavailable');
  expect(await status.getAttribute('title')).toContain('The remote cannot be reached.');
  expect(await page.textContent('#git-sync-open')).toBe('Sync and publish');
});

test('documents load however many windows are open, also while the remote says nothing', async () => {
  const { browser, origin, git } = await openWorkbench({
    files: { 'README.md': '# Notes\n', 'plan.md': '# Plan\n' },
  });
  const listener = createServer();
  onTestFinished(() => void listener.close());
  const port = await listenWithFallback(listener, 0);
  await git('remote', 'add', 'origin', `http://127.0.0.1:${port}/notes.git`);

  const windows = await browser.newContext();
  for (let count = 1; count <= 7; count += 1) {
    const page = await windows.newPage();
    await page.goto(origin);
    // It asks the remote when it has shown its document.
    await page.waitForTimeout(1000);
    await page.click('[data-tree-path="plan.md"]', { timeout: 10_000 });
    await page.waitForSelector('#document-content h1:text-is("Plan")', { timeout: 10_000 });
  }
});
