import { readFile, rm } from 'node:fs/promises';
import path from 'node:path';
import type { Locator } from 'playwright';
import { expect, test } from 'vitest';
import type { Workbench } from './start-workbench.js';
import { openWorkbench } from './workbench.js';

interface Person extends Workbench {
  readonly publish: Locator;
  readonly toast: Locator;
}

async function seated(workbench: Workbench, name: string, origin: string): Promise<Person> {
  const { git, page } = workbench;
  await git('config', 'user.name', name);
  await git('remote', 'add', 'origin', origin);
  await git('fetch', '--quiet');
  await git('reset', '--quiet', '--hard', 'origin/main');
  await git('branch', '--quiet', '--set-upstream-to=origin/main');
  await page.reload();
  await page.click('#sidebar-tab-sync');
  await expect.poll(() => page.textContent('#git-remote-status')).toBe('Up to date');
  return {
    ...workbench,
    publish: page.locator('#git-sync-open'),
    toast: page.locator('#copy-toast'),
  };
}

/** Two people at two computers, who share one repository. */
async function openTwo(files: Readonly<Record<string, string>>) {
  const [first, second] = await Promise.all([openWorkbench({ files }), openWorkbench({ files })]);
  const origin = path.join(first.root, '../origin.git');
  await first.git('clone', '--quiet', '--bare', '.', origin);
  const seats = [seated(first, 'Ann', origin), seated(second, 'Bob', origin)] as const;
  const [ann, bob] = await Promise.all(seats);
  return { ann, bob, origin };
}

/** As a hand does it: there is time between the press and the click. */
async function press({ page }: Person, target: Locator): Promise<void> {
  await target.hover();
  await page.mouse.down();
  await page.waitForTimeout(150);
  await page.mouse.up();
}

async function publishAll(person: Person): Promise<void> {
  const { page, publish } = person;
  await page.click('#sidebar-tab-sync');
  await expect.poll(() => publish.textContent()).toBe('Sync and publish');
  await press(person, publish);
  await expect.poll(() => publish.textContent()).toBe('Check now');
}

test('a press publishes while a merge waits for the cursor to leave, and the writer goes on', async () => {
  const { ann, bob, origin } = await openTwo({
    'README.md': '# Team notes\n\nAll write here.\n',
    'plan.md': '# Plan\n\nWe meet on Monday.\n',
  });
  await bob.page.click('#mode-live');
  await bob.page.locator('.cm-content').press('ArrowDown');

  await ann.write('README.md', '# Our notes\n\nAll write here.\n');
  await publishAll(ann);

  // The check that comes by itself every few minutes.
  await bob.publish.evaluate((button: HTMLElement) => button.click());
  const banner = bob.page.locator('#document-remote-merge-status');
  await expect.poll(() => banner.textContent()).toBe('Remote update pending');
  await bob.write('plan.md', '# Plan\n\nWe meet on Tuesday.\n');
  await expect.poll(() => bob.publish.textContent()).toBe('Sync and publish');
  expect(await banner.textContent()).toBe('Remote update pending');
  // A save before the end of the sync would keep that from bringing in what others wrote.
  const isPublished = bob.page.waitForResponse('**/api/git-sync?*');
  await bob.page.route('**/api/document?*', async (route) => {
    if (route.request().method() === 'POST') await isPublished;
    await route.continue();
  });
  await press(bob, bob.publish);
  await bob.page.click('.cm-line:has-text("All write here.")');
  await bob.page.keyboard.press('End');
  await bob.page.keyboard.type(' Bob does, without a pause, and sees what comes in.', {
    delay: 50,
  });
  await bob.page.waitForSelector('.cm-line:has-text("Our notes")');
  await expect
    .poll(() => readFile(path.join(bob.root, 'README.md'), 'utf8'))
    .toBe('# Our notes\n\nAll write here. Bob does, without a pause, and sees what comes in.\n');
  // The push may take longer than the writer.
  await expect
    .poll(() => bob.git('--git-dir', origin, 'show', 'main:plan.md'))
    .toContain('Tuesday');
});

test('what fails late waits for the writer, and takes none of their keys', async () => {
  const { ann, origin } = await openTwo({ 'README.md': '# Team notes\n' });
  const { page, git } = ann;
  await git('--git-dir', origin, 'config', 'receive.maxInputSize', '1');
  await ann.write('README.md', '# Our notes\n');
  await expect.poll(() => ann.publish.textContent()).toBe('Sync and publish');
  await press(ann, ann.publish);
  await page.click('#document-new');
  await page.keyboard.type('Minutes', { delay: 150 });
  await expect.poll(() => ann.publish.textContent()).toBe('Sync and publish');
  await page.keyboard.press('Enter');
  await page.waitForSelector('.cm-editor.cm-focused:has-text("Minutes")');
  await page.keyboard.type('We met, and talked.', { delay: 80 });
  const panel = page.locator('#git-sync-panel');
  expect(await panel.isVisible()).toBe(false);

  await page.waitForSelector('.git-sync-card:focus');
  await page.keyboard.type('x ');
  await page.keyboard.press('Enter');
  await page.mouse.click(5, 400);
  expect(await panel.isVisible()).toBe(true);
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await expect.poll(() => panel.isVisible()).toBe(false);
  await page.keyboard.type(' Again.');
  await expect
    .poll(() => git('grep', '--untracked', '-h', 'We met'))
    .toBe('We met, and talked. Again.');
});

test('a document keeps its writer when a colleague renames or deletes it', async () => {
  const { ann, bob } = await openTwo({ 'plan.md': '# Plan\n\nMonday.\n', 'README.md': '# Us\n' });
  const { page, git } = bob;
  await page.click('#sidebar-tab-all');
  await page.click('[data-tree-path="plan.md"]');
  await page.click('#mode-live');
  await page.click('.cm-line:has-text("Monday.")');
  await page.keyboard.press('End');
  await page.keyboard.type(' Bring the numbers.', { delay: 40 });
  await expect.poll(() => git('diff')).toContain('numbers');

  await ann.page.click('#sidebar-tab-all');
  await ann.page.focus('[data-tree-path="plan.md"]');
  await ann.page.keyboard.press('F2');
  await ann.page.fill('#app-dialog-input', 'agenda.md');
  await ann.page.keyboard.press('Enter');
  await publishAll(ann);
  await publishAll(bob);
  await page.waitForSelector('.document-tab.is-active[data-document-tab-path="agenda.md"]');
  await page.click('.cm-line:has-text("numbers")');
  await page.keyboard.press('End');
  await page.keyboard.type(' And the plan.', { delay: 40 });
  const agenda = () => readFile(path.join(bob.root, 'agenda.md'), 'utf8');
  await expect.poll(agenda).toBe('# Plan\n\nMonday. Bring the numbers. And the plan.\n');
  await publishAll(bob);

  await ann.publish.click();
  await expect.poll(() => ann.git('log', '--format=%an', '-1')).toBe('Bob');
  await rm(path.join(ann.root, 'agenda.md'));
  await publishAll(ann);
  await bob.write('README.md', '# All of us\n');
  await publishAll(bob);
  const offer = page.locator('text="Save it again"');
  await offer.waitFor();
  await page.click('.cm-line:has-text("Monday.")');
  await page.keyboard.type('Next ');
  await offer.click();
  await page.keyboard.type('week ');
  await offer.waitFor({ state: 'hidden' });
  await expect.poll(agenda).toContain('Next week ');
});

test('what did not fit waits for its writer, who merges it after taking it back', async () => {
  const { ann, bob } = await openTwo({ 'README.md': '# Team notes\n' });
  await ann.write('README.md', '# Our notes\n');
  await publishAll(ann);
  await bob.write('README.md', '# My notes\n');
  const check = () => bob.publish.evaluate((button: HTMLElement) => button.click());
  await check();
  const merge = bob.page.locator('text="Merge remote changes"');
  await merge.waitFor();
  await bob.write('README.md', '# Team notes\n');
  await expect.poll(() => bob.publish.textContent()).toBe('Check now');
  await check();
  await merge.click();
  await bob.page.waitForSelector('#document-content h1:text-is("Our notes")');
  await merge.waitFor({ state: 'hidden' });
});
