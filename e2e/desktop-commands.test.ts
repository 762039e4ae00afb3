import { mkdir, mkdtemp, readFile, realpath, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { corvaneDeepLinkUrl } from '../src/desktop/links/deep-links.js';
import { runGitCommand } from '../src/server/git/git-command.js';
import { removeFolder } from '../src/server/testing/remove-folder.js';
import { type DesktopApp, spawnDesktopApp, startDesktopApp } from './start-desktop.js';

const PATIENCE = { timeout: 20_000, interval: 50 };

/** Links stand in a PDF as plain text. */
const LAST_LINK = 'https://end.example/';
const ENDLESS_PDF = `%PDF-1.4
1 0 obj <</Pages 2 0 R /OpenAction <</S /JavaScript /JS (while (true) app.alert(1))>>>> endobj
2 0 obj <</Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 99 99]>> endobj
trailer <</Root 1 0 R>>`;
const LONG = Array.from(
  { length: 120 },
  (_, index) => `## Part ${index + 1}\n\n${'Many words. '.repeat(40)}\n`,
).join('\n');

let folder = '';
let app: DesktopApp;

beforeAll(async () => {
  folder = await realpath(await mkdtemp(path.join(os.tmpdir(), 'corvane-commands-')));
  const notes = path.join(folder, 'notes');
  await mkdir(notes);
  await writeFile(path.join(notes, 'README.md'), `# All: notes\n\n${LONG}`);
  await writeFile(path.join(notes, 'second.md'), '# The second\n');
  await writeFile(path.join(notes, 'drawn.md'), '# Drawn\n\n```mermaid\npie\n "a": 1\n```\n');
  await writeFile(path.join(notes, 'endless.pdf'), ENDLESS_PDF);
  await runGitCommand(notes, ['init', '--quiet', '--template=', '-b', 'main']);
  app = await startDesktopApp(folder, ['--repo', notes]);
  await app.page().waitForSelector('#document-content h1');
});
afterAll(async () => {
  await app.quit();
  await removeFolder(folder);
});

test('menu and keys reach the workbench', async () => {
  const { page, type } = app;
  const source = page().locator('.cm-content');
  // The menu waits until the repository is open.
  await vi.waitFor(async () => {
    type('menu View > Source');
    await source.waitFor({ timeout: 200 });
  }, PATIENCE);
  const typeQuoteIn = (element: Element) => {
    const keys = { key: '“', code: 'Digit2', altKey: true, bubbles: true, cancelable: true };
    return element.dispatchEvent(new KeyboardEvent('keydown', keys));
  };
  const favorites = page().locator('[role="tab"][aria-selected="true"] >> text=Favorites');
  expect([await source.evaluate(typeQuoteIn), await favorites.count()]).toEqual([true, 0]);
  expect(await page().locator('#document-content').evaluate(typeQuoteIn)).toBe(false);
  await favorites.waitFor();
  type('key Alt+1');
  type('key Control+p');
  await source.waitFor({ state: 'hidden' });
  type('key Control+Shift+E');
  await page().waitForSelector('[data-tree-item]:focus');
});

test('a long document is printed to the word that was typed last', async () => {
  const file = path.join(folder, 'notes.pdf');
  const editor = app.page().locator('.cm-content');
  app.type('key Control+s');
  await editor.click();
  await app.page().keyboard.press('Control+End');
  await app.page().keyboard.insertText(`\n[The end](${LAST_LINK})\n`);
  app.type('menu File > Export PDF...');
  await expect.poll(() => app.output()).toContain('All- notes.pdf');
  app.type(file);
  await expect.poll(() => readFile(file, 'latin1')).toContain(`(${LAST_LINK})`);
  await editor.waitFor();
  // Who wrote before goes on.
  await app.page().keyboard.type('and on');
  await expect
    .poll(() => readFile(path.join(folder, 'notes/README.md'), 'utf8'))
    .toContain('and on');
});

test('a diagram is drawn anew for a PDF: turned from dark to light it would be a picture', async () => {
  const file = path.join(folder, 'drawn.pdf');
  const page = app.page();
  await page.emulateMedia({ colorScheme: 'dark' });
  await page.click('text=drawn.md');
  await page.waitForSelector('[data-mermaid-theme="dark"] svg');
  app.type('menu File > Export PDF...');
  await expect.poll(() => app.output()).toContain('Drawn.pdf');
  app.type(file);
  await expect.poll(() => readFile(file, 'latin1').catch(() => '')).toContain('%%EOF');
  expect((await readFile(file)).includes('/Subtype /Image')).toBe(false);
  await page.waitForSelector('[data-mermaid-theme="dark"] svg');
  await page.emulateMedia({ colorScheme: null });
});

test('a document that was left while the app asked where to save it is dark again', async () => {
  const page = app.page();
  await page.emulateMedia({ colorScheme: 'dark' });
  await page.click('text=drawn.md');
  await page.waitForSelector('[data-mermaid-theme="dark"] svg');
  app.type('menu File > Export PDF...');
  await page.waitForSelector('[data-mermaid-theme="light"] svg');
  await page.click('text=second.md');
  await page.waitForSelector('h1 >> text=The second');
  app.type('');
  await page.click('text=drawn.md');
  await page.waitForSelector('[data-mermaid-theme="dark"] svg');
  await page.emulateMedia({ colorScheme: null });
});

test('a link that starts the app again opens in the running one', async () => {
  const repoRoot = path.join(folder, 'notes');
  spawnDesktopApp(folder, [corvaneDeepLinkUrl({ repoRoot, file: 'second.md' })]);
  await app.page().waitForSelector('h1 >> text=The second');
});

test('a PDF is shown without its scripts: their dialogs would hold the window', async () => {
  const page = app.page();
  await page.click('text=endless.pdf');
  // Chromium's viewer calls it by the end of its address, once it has come.
  const titles = () => Promise.all(page.frames().map((frame) => frame.title()));
  await expect.poll(titles, PATIENCE).toContain('raw');
});

test('Chromium itself leads the window nowhere, as it would for a link in a PDF', async () => {
  const { origin } = new URL(app.page().url());
  const leading = app.page().goto(`${origin}/raw?file=README.md`);
  await expect(leading).rejects.toThrow('ERR_ABORTED');
  await app.page().waitForSelector('h1 >> text=All: notes');
});
