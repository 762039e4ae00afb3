import { expect, test } from 'vitest';
import { openWorkbench } from './workbench.js';

const FILES = {
  'README.md': '# Team notes\n',
  'docs/guide.md': '# Guide\n',
  'docs/more/deep.md': '# Deep\n',
  ...Object.fromEntries(
    Array.from({ length: 60 }, (_, index) => [`notes-${String(index).padStart(2, '0')}.md`, 'x']),
  ),
};

test('the tree is used by keyboard alone, and folders stay as they were left', async () => {
  const { page } = await openWorkbench({ files: FILES });
  const focused = () => page.evaluate(() => document.activeElement?.getAttribute('data-tree-path'));
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  await page.focus('[data-tree-path="docs"]');
  await press('ArrowRight', 'ArrowRight');
  await expect.poll(focused).toBe('docs/guide.md');
  await press('Enter');
  await page.waitForSelector('#document-content h1:text-is("Guide")');
  await expect.poll(focused).toBe('docs/guide.md');
  await press('ArrowLeft', 'ArrowDown', 'ArrowDown', 'ArrowRight', 'ArrowDown');
  await expect.poll(focused).toBe('docs/more/deep.md');

  await page.reload();
  await page.waitForSelector('[data-tree-path="docs/more/deep.md"]');
  await page.waitForFunction(
    () => document.activeElement?.getAttribute('data-tree-path') === 'docs/more/deep.md',
  );
});

test('a change on disk shows in the tree without moving it', async () => {
  const { page, write } = await openWorkbench({ files: FILES });
  const tree = page.locator('#file-tree');
  await tree.evaluate((element) => element.scrollTo(0, 300));
  const row = page.locator('[data-tree-path="notes-30.md"]');
  await row.focus();
  await page.keyboard.press('F2');
  await page.waitForSelector('#app-dialog-input:focus');
  await write('notes-30.md', '# Changed\n');
  await row.locator('.git-change-badge').waitFor();
  await page.keyboard.press('Escape');
  await page.waitForSelector('[data-tree-path="notes-30.md"]:focus');
  await expect.poll(() => tree.evaluate(({ scrollTop }) => scrollTop)).toBe(300);

  await page.click('[data-sidebar-tab="sync"]');
  await expect
    .poll(() => page.locator('.tree-file-label').allTextContents())
    .toEqual(['notes-30.md']);
});

test('a press with Control opens the menu of a file on a Mac, and not the file', async () => {
  const { page } = await openWorkbench({ files: FILES });
  await page.evaluate(() => Object.defineProperty(navigator, 'platform', { value: 'MacIntel' }));
  const row = page.locator('[data-tree-path="notes-01.md"]');
  // Safari tells of both.
  await row.dispatchEvent('contextmenu', { ctrlKey: true });
  await row.dispatchEvent('click', { ctrlKey: true, detail: 1 });
  expect(await page.locator('#file-action-menu').isVisible()).toBe(true);
});

test('files that come above leave the rows where they are', async () => {
  const { page, write } = await openWorkbench({ files: FILES });
  // Many people click everything twice.
  await page.dblclick('[data-tree-path="docs"]');
  const stays = async (path: string, newFile: string) => {
    const row = page.locator(`[data-tree-path="${path}"]`);
    const place = await row.boundingBox();
    await write(newFile, '# Agent\n');
    await page.waitForSelector(`[data-tree-path="${newFile}"]`, { state: 'attached' });
    // Rows that are drawn anew have their boxes from the next frame on.
    await expect.poll(() => row.boundingBox()).toEqual(place);
  };
  await page.hover('[data-tree-path="notes-02.md"]');
  await stays('notes-02.md', 'docs/agent.md');
  await page.hover('#tree-filter');
  await page.locator('#file-tree').evaluate((element) => element.scrollTo(0, 300));
  await stays('notes-30.md', 'docs/another.md');
});

test('a long list of found files begins at the first, and stays where somebody opens a folder', async () => {
  const names = Array.from({ length: 200 }, (_, index) => `plan-${String(index).padStart(3, '0')}`);
  const files = Object.fromEntries(names.map((name) => [`${name}.md`, 'x']));
  const { page } = await openWorkbench({ files: { ...files, 'plans/more.md': 'x' } });
  const tree = page.locator('#file-tree');
  const scrollToEnd = () => tree.evaluate((element) => element.scrollTo(0, element.scrollHeight));
  await scrollToEnd();
  await page.fill('#tree-filter', 'plan');
  expect(await tree.evaluate(({ scrollTop }) => scrollTop)).toBe(0);

  const folder = page.locator('[data-tree-path="plans"]');
  while ((await folder.count()) === 0) await scrollToEnd();
  await folder.press('ArrowRight');
  await page.waitForSelector('[data-tree-path="plans/more.md"]');
  expect(await folder.evaluate((row) => row === document.activeElement)).toBe(true);
});

test('Enter in the search box opens the first file, however many folders stand before it', async () => {
  const folders = Array.from({ length: 200 }, (_, index) => [`plan-${index}/a.txt`, 'x'] as const);
  const { page } = await openWorkbench({
    files: { ...FILES, ...Object.fromEntries(folders), 'z/the-plan.md': '# The plan\n' },
  });
  await page.fill('#tree-filter', 'plan');
  await page.press('#tree-filter', 'Enter');
  await page.waitForSelector('#document-content h1:text-is("The plan")');
});

test('a menu goes with the place that it belongs to, and leaves the focus where somebody clicked', async () => {
  const { page } = await openWorkbench({ files: FILES });
  const menu = page.locator('#file-action-menu');
  await page.click('.document-tab', { button: 'right' });
  await page.setViewportSize({ width: 900, height: 700 });
  await expect.poll(() => menu.isVisible()).toBe(false);
  await page.click('[data-tree-path="docs"]', { button: 'right' });
  await page.click('#sidebar-tab-sync');
  expect(await menu.isVisible()).toBe(false);
  const focused = () => page.evaluate(() => document.activeElement?.id);
  expect(await focused()).toBe('document-content');
  await page.click('#sidebar-tab-all');
  await page.click('[data-tree-path="docs"]', { button: 'right' });
  await page.click('#tree-filter');
  expect(await menu.isVisible()).toBe(false);
  expect(await focused()).toBe('tree-filter');
});

test('settings of the desktop app reach the tree, also when the page had heard of them', async () => {
  const { page } = await openWorkbench({
    files: { ...FILES, 'package.json': '{}' },
    initScript: () => {
      const get = () => ({ fileTreeMode: 'content' });
      Object.defineProperty(window, 'CORVANE_DESKTOP_PREFERENCES', { get, set() {} });
    },
  });
  const preferences = { fileTreeMode: 'all' };
  await page.route('**/api/preferences?*', (route) => route.fulfill({ json: { preferences } }));
  const answer = page.waitForResponse('**/api/preferences?*');
  await page.press('#sidebar-resizer', 'ArrowRight');
  await (await answer).finished();
  expect(await page.locator('[data-tree-path="package.json"]').count()).toBe(0);
  await page.evaluate((detail) => {
    window.dispatchEvent(new CustomEvent('tessen-desktop-preferences', { detail }));
  }, preferences);
  await page.waitForSelector('[data-tree-path="package.json"]');
});

test('a page keeps what one of another repository remembered at its address', async () => {
  const { page } = await openWorkbench({ files: FILES });
  const theirs = { expanded: ['theirs'], tabs: ['theirs.md'] };
  const read = () =>
    page.evaluate(
      (names) => names.map((name) => JSON.parse(localStorage.getItem(name) ?? '{}') as unknown),
      ['tessen-tree-directories', 'tessen-workbench-sessions'],
    );
  await page.evaluate((other) => {
    for (const name of ['tessen-tree-directories', 'tessen-workbench-sessions']) {
      localStorage.setItem(name, JSON.stringify({ other }));
    }
  }, theirs);
  await page.click('[data-tree-path="docs"]');
  await page.click('[data-tree-path="docs/guide.md"]');
  await expect.poll(async () => JSON.stringify(await read())).toContain('docs/guide.md');
  expect(await read()).toMatchObject([
    { other: { expanded: ['theirs'] } },
    { other: { tabs: [{ path: 'theirs.md' }] } },
  ]);
});

test('panes and colours are as the reader left them', async () => {
  const { page } = await openWorkbench({ files: FILES });
  await page.focus('#sidebar-resizer');
  await page.keyboard.press('ArrowRight');
  await page.click('#mode-source');
  const workspace = page.locator('#document-workspace');
  const box = (await workspace.boundingBox()) ?? { y: 0, height: 0 };
  await page.locator('#source-splitter').hover();
  await page.mouse.down();
  await page.mouse.move(700, box.y + box.height * 0.6);
  await page.mouse.up();
  await page.press('#source-splitter', 'ArrowUp');
  await page.click('#theme-toggle');
  await page.reload();
  await page.waitForFunction(() => !document.querySelector('#workbench-loading'));
  const kept = await page.evaluate(() => ({
    width: document.querySelector('#workspace-sidebar')?.getBoundingClientRect().width,
    theme: document.documentElement.dataset['theme'],
    previewShare: document.querySelector('#source-splitter')?.ariaValueNow,
  }));
  expect(kept).toEqual({ width: 344, theme: 'dark', previewShare: '55' });

  await page.setViewportSize({ width: 900, height: 700 });
  await page.locator('#sidebar-resizer').hover();
  await page.mouse.down();
  await page.mouse.move(430, 300);
  await page.mouse.up();
  expect((await page.locator('#workspace-sidebar').boundingBox())?.width).toBe(430);

  const tree = page.locator('#file-tree');
  await tree.evaluate((element) => element.scrollTo(0, 300));
  await page.click('#sidebar-toggle');
  await expect.poll(() => page.locator('#workspace-sidebar').isVisible()).toBe(false);
  await page.reload();
  await page.waitForFunction(() => !document.querySelector('#workbench-loading'));
  await page.click('#sidebar-toggle');
  await expect.poll(() => tree.evaluate(({ scrollTop }) => scrollTop)).toBe(300);

  await page.click('#sidebar-toggle');
  // The flash stays until it is seen.
  await page.evaluate(() => Reflect.set(window, 'setTimeout', () => 0));
  await page.keyboard.press('Alt+2');
  await page.waitForSelector('#sidebar-tab-favorites.is-active.has-shortcut-feedback');
});
