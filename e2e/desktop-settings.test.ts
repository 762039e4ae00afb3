import { mkdir, mkdtemp, realpath, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import type { Page } from 'playwright';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { readDesktopConfig } from '../src/desktop/configuration/config.js';
import { runGitCommand } from '../src/server/git/git-command.js';
import { removeFolder } from '../src/server/testing/remove-folder.js';
import { type DesktopApp, startDesktopApp } from './start-desktop.js';

let folder = '';
let app: DesktopApp;

beforeEach(async () => {
  folder = await realpath(await mkdtemp(path.join(os.tmpdir(), 'corvane-settings-')));
  const notes = path.join(folder, 'notes');
  await mkdir(notes);
  await writeFile(path.join(notes, 'README.md'), '# All notes\n');
  await runGitCommand(notes, ['init', '--quiet', '--template=', '-b', 'main']);
  app = await startDesktopApp(folder, ['--repo', notes]);
  await app.page().waitForSelector('#document-content h1');
});
afterEach(async () => {
  await app.quit();
  await removeFolder(folder);
});

/** Opens them by what is typed at the app; they have a window of their own here. */
async function openSettings(line: string): Promise<Page> {
  const opened = app.page().context().waitForEvent('page');
  app.type(line);
  const settings = await opened;
  await settings.waitForSelector('[data-settings-ready="true"] .settings');
  return settings;
}

test('what is chosen in the settings holds in the workbench, and is shown again', async () => {
  const chosen = {
    gitRemoteCheckIntervalMinutes: 60,
    colorMode: 'dark',
    documentFont: 'reading-serif',
    documentFontSize: 17,
    fileTreeMode: 'all',
    showDocumentTitles: false,
    language: 'zh-CN',
  };
  const settings = await openSettings('menu File > Settings...');
  const choose = (name: string, value: string) =>
    settings.click(`[name=${name}][value="${value}"]`);
  await settings.selectOption('select', '60');
  await settings.click('text=Appearance');
  await choose('colorMode', 'dark');
  await choose('documentFont', 'reading-serif');
  await settings.press('[name=documentFontSize]', 'ArrowRight');
  await settings.click('text=Files & Folders');
  await choose('fileTreeMode', 'all');
  await choose('showDocumentTitles', 'false');
  await settings.click('text=General');
  // It says so for a moment only.
  const saved = settings.waitForSelector('.save-status >> text=已保存');
  await Promise.all([saved, choose('language', 'zh-CN')]);
  const { preferences } = await readDesktopConfig({ userDataDir: path.join(folder, 'user-data') });
  expect(preferences).toMatchObject(chosen);
  await app.page().waitForSelector('html[lang=zh-CN][data-theme=dark]');

  const closed = settings.waitForEvent('close');
  await settings.keyboard.press('Escape').catch(() => undefined);
  await closed;
  const again = await openSettings('key Control+Shift+?');
  await again.waitForSelector('h1:visible >> text=键盘快捷键');
  const shown = await again.$$eval(':checked[type=radio], select, [type=range]', (controls) =>
    controls.map((control) => [control.getAttribute('name'), Reflect.get(control, 'value')]),
  );
  expect(Object.fromEntries(shown)).toEqual(
    Object.fromEntries(Object.entries(chosen).map(([name, value]) => [name, String(value)])),
  );
  await again.click('[data-section=status]');
  await again.locator('#repository-status').getByText(path.join(folder, 'notes')).waitFor();
});
