import path from 'node:path';
import type { Locator } from 'playwright';
import { expect, test } from 'vitest';
import type { Workbench } from './start-workbench.js';
import { openWorkbench } from './workbench.js';

/** The pages look at the files every few seconds. */
const eventually = <Value>(read: () => Promise<Value>) => expect.poll(read, { timeout: 20_000 });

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
  await eventually(() => page.textContent('#git-remote-status')).toBe('Up to date');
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

test('a press publishes while a merge waits for the cursor to leave', async () => {
  const { ann, bob, origin } = await openTwo({
    'README.md': '# Team notes\n',
    'plan.md': '# Plan\n\nWe meet on Monday.\n',
  });
  await bob.page.click('#mode-live');
  await bob.page.locator('.cm-content').press('ArrowDown');

  await ann.write('README.md', '# Our notes\n');
  await eventually(() => ann.publish.textContent()).toBe('Sync and publish');
  await press(ann, ann.publish);
  await ann.page.waitForSelector('#copy-toast:text("Sync complete")');

  // The check that comes by itself every few minutes.
  await bob.publish.evaluate((button: HTMLElement) => button.click());
  const banner = bob.page.locator('#document-remote-merge-status');
  await eventually(() => banner.textContent()).toBe('Remote update pending');
  await bob.write('plan.md', '# Plan\n\nWe meet on Tuesday.\n');
  await eventually(() => bob.publish.textContent()).toBe('Sync and publish');
  expect(await banner.textContent()).toBe('Remote update pending');
  await press(bob, bob.publish);
  await bob.page.waitForSelector('#copy-toast:text("Sync complete")');
  expect(await bob.git('--git-dir', origin, 'show', 'main:plan.md')).toContain('Tuesday');
  await bob.page.waitForSelector('.cm-line:has-text("Our notes")');
});

test('what fails late waits for the writer, and takes none of their keys', async () => {
  const { ann, origin } = await openTwo({ 'README.md': '# Team notes\n' });
  const { page, git } = ann;
  await git('--git-dir', origin, 'config', 'receive.maxInputSize', '1');
  await ann.write('README.md', '# Our notes\n');
  await eventually(() => ann.publish.textContent()).toBe('Sync and publish');
  await press(ann, ann.publish);
  await page.click('#document-new');
  await page.keyboard.type('Minutes', { delay: 150 });
  await eventually(() => ann.publish.textContent()).toBe('Sync and publish');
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
  await eventually(() => git('grep', '--untracked', '-h', 'We met')).toBe(
    'We met, and talked. Again.',
  );
});
