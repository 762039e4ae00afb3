import { expect, test } from 'vitest';
import { openWorkbench } from './workbench.js';

/** What the desktop shell does: it hands its preferences to the page, which keeps none of its own. */
function hostPage(): void {
  localStorage.setItem('tessen-theme', 'dark');
  const preferences = { colorMode: 'light', legacyThemeMigrationPending: true, sidebarWidth: 400 };
  Object.defineProperty(window, 'CORVANE_DESKTOP_PREFERENCES', { get: () => preferences });
}

test('the page takes its settings from the desktop app, and hands over the colours it had', async () => {
  const { page } = await openWorkbench({
    files: { 'README.md': '# Notes\n\n## Part\n\n## Part\n' },
    initScript: hostPage,
  });
  const saved = page.waitForRequest((request) => request.postData()?.includes('color') ?? false);
  await page.reload();
  expect((await saved).postDataJSON()).toEqual({ colorMode: 'dark' });
  const look = () =>
    page.evaluate(() => ({
      theme: document.documentElement.dataset['theme'],
      fontSize: document.documentElement.style.getPropertyValue('--document-font-size'),
      sidebar: document.querySelector('#workspace-sidebar')?.getBoundingClientRect().width,
      hasOutline: document.querySelector('#document-outline')?.checkVisibility(),
    }));
  await page.waitForSelector('.outline-link');
  await expect.poll(look).toEqual({
    theme: 'dark',
    fontSize: '16px',
    sidebar: 400,
    hasOutline: true,
  });

  const tell = (event: string, detail: object) =>
    page.evaluate(
      ([name, payload]) =>
        window.dispatchEvent(new CustomEvent(name, { detail: payload, cancelable: true })),
      [`tessen-desktop-${event}`, detail] as const,
    );
  const change = (detail: object) => tell('preferences', detail);
  const settings = { colorMode: 'light', documentFontSize: 20, documentOutlineCollapsed: true };
  expect(await change({ ...settings, resolvedLanguage: 'en' })).toBe(false);
  await expect.poll(look).toEqual({
    theme: 'light',
    fontSize: '20px',
    sidebar: 400,
    hasOutline: false,
  });

  // A dialog keeps the keys of the app from what lies behind it.
  await page.keyboard.press('Control+Shift+?');
  const toggleOutline = () => tell('shortcut', { command: 'toggle-document-outline' });
  expect(await toggleOutline()).toBe(false);
  await expect.poll(look).toMatchObject({ hasOutline: false });
  await page.keyboard.press('Escape');
  await toggleOutline();
  await expect.poll(look).toMatchObject({ hasOutline: true });

  // The page has a sentence of its own for it.
  await tell('update-status', { state: 'checking' });
  await page.waitForSelector('#copy-toast:text("Checking for updates…")');

  const reloaded = page.waitForEvent('load');
  await change({ ...settings, resolvedLanguage: 'zh-CN' });
  await reloaded;
});

test('the list of worktrees keeps inside the window, and closes with Escape and with a click beside it', async () => {
  const { page, git } = await openWorkbench({ files: { 'README.md': '# Notes\n' } });
  await git('worktree', 'add', '--quiet', `../${'long-'.repeat(45)}draft`);
  // Only the desktop app can switch.
  await page.route('**/api/worktrees?*', async (route) => {
    const answer = await route.fetch();
    await route.fulfill({ response: answer, json: { ...(await answer.json()), canSwitch: true } });
  });
  await page.reload();
  const toggle = page.locator('#worktree-switcher-toggle');
  const menu = page.locator('#worktree-switcher-menu');
  // A key goes to it only once it is there.
  await toggle.click({ trial: true });
  await toggle.press('Enter');
  await menu.waitFor();
  await expect
    .poll(() => menu.getByRole('option', { selected: true }).textContent())
    .toContain('main');
  const box = await menu.boundingBox();
  expect((box?.x ?? 0) + (box?.width ?? 0)).toBeLessThanOrEqual(1440 - 12);
  await page.keyboard.press('Escape');
  await menu.waitFor({ state: 'hidden' });
  await expect
    .poll(() => toggle.evaluate((element) => element === document.activeElement))
    .toBe(true);
  await page.click('#document-content', { position: { x: 40, y: 600 } });
  await toggle.click();
  await menu.waitFor();
  await page.keyboard.press('Escape');
  // Whoever reads and only looks into the list goes on reading.
  await page.waitForSelector('#document-content:focus');
  await toggle.click();
  await menu.waitFor();
  await page.click('#document-content', { position: { x: 40, y: 600 } });
  await menu.waitFor({ state: 'hidden' });
});
