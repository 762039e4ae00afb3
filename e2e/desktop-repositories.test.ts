import { once } from 'node:events';
import { mkdir, mkdtemp, readFile, realpath, rm, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { runGitCommand } from '../src/server/git/git-command.js';
import { removeFolder } from '../src/server/testing/remove-folder.js';
import {
  type DesktopApp,
  spawnDesktopApp,
  startDesktopApp,
  watchDesktopApp,
} from './start-desktop.js';

const README = '# Notes\n\nWritten before.\n';

let folder = '';
let app: DesktopApp;

beforeEach(async () => {
  folder = await realpath(await mkdtemp(path.join(os.tmpdir(), 'corvane-desktop-')));
});
afterEach(async () => {
  await app.quit();
  await removeFolder(folder);
});

async function createRepository(name: string): Promise<string> {
  const root = path.join(folder, name);
  await mkdir(root);
  await writeFile(path.join(root, 'README.md'), README);
  const git = (...args: string[]) => runGitCommand(root, args);
  await git('init', '--quiet', '--template=', '-b', 'main');
  await git('add', '--all');
  await git('-c', 'user.name=Ann', '-c', 'user.email=ann@a.example', 'commit', '-qm', 'Begin');
  return root;
}

/** Presses a button, and answers the dialog that it brings up once that asks. */
async function openThrough(button: string, root: string): Promise<void> {
  const { length } = app.output();
  await app.page().click(button);
  await expect.poll(() => app.output().slice(length)).toContain('Open Repository:');
  app.type(root);
}

const readmeIn = (root: string) => readFile(path.join(root, 'README.md'), 'utf8');

test('the first repository is chosen, and its last words outlive the app', async () => {
  const notes = await createRepository('notes');
  app = await startDesktopApp(folder);
  await openThrough('text=Choose Git Repository', folder);
  await app.page().waitForSelector('.error-box >> text=not inside a Git repository');

  await openThrough('text=Choose Git Repository', path.join(notes, '.'));
  await app.page().click('text=Source');
  await app.page().click('.cm-content');
  await app.page().keyboard.press('Control+End');
  await app.page().keyboard.type('Last words.');
  await app.quit();
  expect(await readmeIn(notes)).toBe(`${README}Last words.`);

  app = await startDesktopApp(folder);
  await app.page().waitForSelector('.cm-content >> text=Last words.');
  await expect.poll(() => app.page().title()).toMatch(/^Corvane.* - notes$/);
});

test('without a terminal the page asks for the repository, and what to do with text that cannot be saved', async () => {
  const notes = await createRepository('notes');
  app = await startDesktopApp(folder);
  app.process.stdin?.end();
  const page = app.page();
  page.once('dialog', (dialog) => void dialog.accept(notes));
  await page.click('text=Choose Git Repository');
  const question = page.locator('dialog[open]');
  const quit = async () => {
    // Nobody is asked again while the last answer is on its way.
    await expect.poll(() => app.process.kill() && question.count()).toBe(1);
  };
  await page.click('text=Source');
  await page.click('.cm-content');
  await rm(path.join(notes, 'README.md'));
  await page.keyboard.type('Kept ');
  await quit();
  await question.getByText('Stay').click();
  await page.keyboard.type('he');
  await quit();
  // What a shown page clicks itself is nobody's answer.
  await question.getByText('Leave without saving').dispatchEvent('click');
  await page.keyboard.type('re');
  await page.waitForSelector('.cm-content >> text=Kept here');

  await quit();
  const ended = once(app.process, 'exit');
  await question.getByText('Leave without saving').click();
  expect(await ended).toEqual([0, null]);
});

test('who starts the app while it ends gets it again', async () => {
  const notes = await createRepository('notes');
  app = await startDesktopApp(folder, ['--repo', notes]);
  await app.page().waitForSelector('#document-content h1');
  const ended = once(app.process, 'exit');
  app.process.kill();
  const second = spawnDesktopApp(folder, []);
  await ended;
  app = await watchDesktopApp(folder, second);
  await app.page().waitForSelector('#document-content h1');
  await app.page().close();
});

test('the panel lists the open repositories, to switch, sort and remove them', async () => {
  const notes = await createRepository('notes');
  const site = await createRepository('site');
  app = await startDesktopApp(folder, ['--repo', notes]);
  const openPanel = () => app.page().click('#repository-panel-toggle');
  const rows = () => app.page().locator('.repository-panel-row-main').allTextContents();
  await openPanel();
  await openThrough('#repository-panel-open', site);
  await app.page().waitForSelector('#repository-title >> text=site');

  await openPanel();
  await app.page().waitForSelector('#repository-panel-search:focus');
  await expect.poll(rows).toEqual(['notesCtrl+1', '✓siteCurrent']);
  await app.page().locator('.repository-panel-row-drag').first().focus();
  await app.page().keyboard.press('ArrowDown');
  await expect.poll(rows).toEqual(['✓siteCurrent', 'notesCtrl+1']);
  await app.page().dragAndDrop('.repository-panel-row-drag >> nth=1', '.repository-panel-row-drag');
  await expect.poll(rows).toEqual(['notesCtrl+1', '✓siteCurrent']);
  await app.page().fill('#repository-panel-search', 'no');
  await app.page().keyboard.press('Enter');
  await app.page().waitForSelector('#repository-title >> text=notes');

  await openPanel();
  await app.page().waitForSelector('#repository-panel-search:focus');
  await app.page().click('.repository-panel-title');
  for (const key of ['Shift+Tab', 'Shift+Tab']) await app.page().keyboard.press(key);
  await app.page().waitForSelector('#repository-panel-open:focus');
  await app.page().hover('.repository-panel-row >> nth=1');
  await app.page().click('.repository-panel-row-action >> nth=1');
  await app.page().click('text=Remove from Corvane');
  await app.page().waitForSelector('#copy-toast >> text=Removed site');
  await expect.poll(rows).toEqual(['✓notesCurrent']);
  await app.page().keyboard.press('Escape');
  await app.page().waitForSelector('#repository-panel', { state: 'hidden' });
});

test('who types while another worktree opens writes into none but the first', async () => {
  const notes = await createRepository('notes');
  const draft = path.join(folder, 'draft');
  await runGitCommand(notes, ['worktree', 'add', '--quiet', draft]);
  app = await startDesktopApp(folder, ['--repo', notes]);
  await app.page().click('text=Source');
  await app.page().click('.cm-content');
  await app.page().keyboard.press('Control+End');
  await app.page().keyboard.type('One ');
  const typing = app.page().keyboard.type('two three four five six seven eight', { delay: 20 });
  await app.page().evaluate((root) => {
    location.assign(`corvane://open-worktree?${new URLSearchParams({ path: root }).toString()}`);
  }, draft);
  await typing;
  await app.page().waitForSelector('.worktree-current-name >> text=draft');
  expect(await readmeIn(draft)).toBe(README);
  expect(`${README}One two three four five six seven eight`).toContain(await readmeIn(notes));
  expect(await readmeIn(notes)).toContain('One ');
});
