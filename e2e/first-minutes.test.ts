import { rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { addOrigin } from './remote.js';
import { openWorkbench } from './workbench.js';

const title = '#document-content h1';

test('an empty repository says what to do, and its first document appears', async () => {
  const { page, write } = await openWorkbench({
    files: { '.gitignore': '' },
    address: '/?file=README.md',
  });
  await expect.poll(() => page.locator('#document-empty-state').innerText()).toContain('README.md');
  await expect.poll(() => page.locator('#copy-toast').isVisible()).toBe(false);
  await expect.poll(() => page.locator('.document-tab').count()).toBe(0);
  await write('docs/plan.md', '# Plan\n');
  await page.waitForSelector(`${title}:text-is("Plan")`);
});

test('the first document that a colleague publishes appears', async () => {
  const workbench = await openWorkbench({ files: { LICENSE: 'Free\n' }, address: '/' });
  const { page, root, git } = workbench;
  const colleague = path.join(root, '../colleague');
  await git('clone', '--quiet', await addOrigin(workbench), colleague);
  await writeFile(path.join(colleague, 'plan.md'), '# Plan\n');
  await git('-C', colleague, 'add', '.');
  await git(
    '-C',
    colleague,
    '-c',
    'user.name=B',
    '-c',
    'user.email=b@b.b',
    'commit',
    '-qm',
    'Plan',
  );
  await git('-C', colleague, 'push', '--quiet');
  await page.click('#sidebar-tab-sync');
  await page.click('#git-sync-open');
  await page.waitForSelector(`${title}:text-is("Plan")`);
});

test('a file that is missing is named, and another one is shown', async () => {
  const { page, root, write } = await openWorkbench({
    files: { 'docs/first.md': '# First\n\n[Second](second.md)\n', 'docs/second.md': '# Second\n' },
    address: '/?file=docs/gone.md',
  });
  await page.waitForSelector(`${title}:text-is("First")`);
  await expect.poll(() => page.locator('#copy-toast').innerText()).toContain('docs/gone.md');
  await expect
    .poll(() => page.locator('.document-tab-title').allTextContents())
    .toEqual(['first.md']);

  await page.click('text=Second');
  await page.waitForSelector(`${title}:text-is("Second")`);
  await rm(path.join(root, 'docs/second.md'));
  await page.waitForSelector('.document-tab.is-gone');
  await expect.poll(() => page.locator(title).innerText()).toBe('Second');
  await page.click('#history-back');
  await page.waitForSelector(`${title}:text-is("First")`);
  await write('docs/second.md', '# Second, again\n');
  await page.click('#history-forward');
  await page.waitForSelector(`${title}:text-is("Second, again")`);
  expect(await page.locator('.document-tab.is-gone').count()).toBe(0);
  await page.click('#history-back');
  await page.waitForSelector(`${title}:text-is("First")`);
  await rm(path.join(root, 'docs/second.md'));
  // Forward leads to a file that has gone.
  await page.click('#history-forward');
  await page.waitForFunction(
    () => document.querySelector<HTMLButtonElement>('#history-forward')?.disabled,
  );
  await expect.poll(() => page.locator(title).innerText()).toBe('First');
});
