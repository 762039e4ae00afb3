import { beforeEach, expect, test, vi } from 'vitest';
import { normalizeDesktopConfig } from '../configuration/config.js';
import { createMemoryShell, type MemoryShell } from '../shell/memory.js';
import { isMenu } from '../shell/menus.js';
import type { MenuItem } from '../shell/types.js';
import { beginState, state } from '../state.js';
import { pretendOpenRepository } from '../testing/open-repository.js';
import { APP_NAME } from '../texts/current-text.js';
import { installMenu } from './menu.js';
import { installDesktopShortcutBridge } from './shortcut-routing.js';

function begin(platform: 'darwin' | 'win32'): MemoryShell {
  const shell = createMemoryShell({ folder: '/data', platform });
  beginState(shell);
  state.rebuildMenu = installMenu;
  const size = { width: 1280, height: 860 };
  const window = shell.createWindow({ title: '', background: '', ...size });
  state.mainWindow = window;
  installDesktopShortcutBridge(window);
  return shell;
}

/** The events that the page got, and whether it takes them. */
function listen(shell: MemoryShell): object[] {
  const details: object[] = [];
  shell.answers.run = (script) => {
    const [, detail = 'null'] = /"tessen-desktop-shortcut",(.*)\]\)$/s.exec(script) ?? [];
    details.push(JSON.parse(detail));
    return true;
  };
  return details;
}

function accelerators(items: readonly MenuItem[]): readonly string[] {
  return items.flatMap((item) => {
    if (item === 'separator') return [];
    if (isMenu(item)) return accelerators(item.items);
    return 'accelerator' in item && item.accelerator ? [item.accelerator] : [];
  });
}

let shell: MemoryShell;

beforeEach(() => {
  shell = begin('win32');
});

test('the menu speaks the language of now, and has what its platform expects', () => {
  installMenu();
  const labels = () => shell.menus.map((menu) => menu.label);
  expect(labels()).toEqual(['File', 'Edit', 'View', 'Help']);
  state.desktopRepositoryState = normalizeDesktopConfig({ preferences: { language: 'zh-CN' } });
  installMenu();
  expect(labels()).toEqual(['文件', '编辑', '显示', '帮助']);

  expect(accelerators(shell.menus)).toContain('Alt+3');
  shell = begin('darwin');
  installMenu();
  expect(labels()).toHaveLength(5);
  // Option+3 is "#" on British keyboards.
  expect(accelerators(shell.menus)).not.toContain('Alt+3');
});

test('what a document is needed for waits for a repository', () => {
  const events = listen(shell);
  const chooseFind = () => shell.choose('Edit', 'Find in Document');
  installMenu();
  expect(chooseFind()).toBe(false);
  expect(shell.createdWindows[0]?.page.press('s', { control: true })).toBe(false);

  pretendOpenRepository('/notes');
  installMenu();
  expect(chooseFind()).toBe(true);
  expect(shell.choose('View', 'Sidebar Views', 'Sync')).toBe(true);
  expect(shell.createdWindows[0]?.page.press('s', { control: true })).toBe(true);
  expect(events).toEqual([
    { command: 'find-in-document' },
    { command: 'switch-sidebar-tab', tab: 'sync' },
    { command: 'set-mode', mode: 'source' },
  ]);

  state.isRepositoryTransitioning = true;
  installMenu();
  expect(chooseFind()).toBe(false);
  expect(shell.choose('File', 'Repositories...')).toBe(false);
  expect(shell.choose('File', `Quit ${APP_NAME}`)).toBe(true);
});

test('digits belong to the open panel, then to the tabs', () => {
  const events = listen(shell);
  const press = () => shell.createdWindows[0]?.page.press('2', { code: 'Digit2', control: true });
  pretendOpenRepository('/notes');
  state.isRepositoryPanelOpen = true;
  press();
  state.isRepositoryPanelOpen = false;
  press();
  expect(events).toEqual([
    { command: 'repository-panel-switch-shortcut', shortcut: 2 },
    { command: 'switch-tab-at-index', index: 1 },
  ]);
});

test('keys reach the settings and leave them; what is meant for the document is silent', async () => {
  const events = listen(shell);
  const view = shell.createView();
  const [window] = shell.createdWindows;
  const show = vi.fn(async () => ({ shown: true, section: 'general' }) as const);
  const hide = vi.fn(() => true);
  const rest = { section: 'general', resize: () => true, destroy: () => undefined } as const;
  const refresh = async () => true;
  state.settingsCenter = { ...rest, visible: true, page: view.page, show, hide, refresh };
  pretendOpenRepository('/notes');

  expect(window?.page.press('?', { control: true, shift: true })).toBe(true);
  expect(show).toHaveBeenCalledWith('shortcuts');
  await expect.poll(() => state.settingsBridges.has(view.page)).toBe(true);
  expect(shell.createdViews[0]?.page.press('w', { control: true })).toBe(true);
  expect(shell.createdViews[0]?.page.press('a', { control: true })).toBe(false);
  expect(events).toEqual([]);
  expect(shell.createdViews[0]?.page.press('Escape')).toBe(true);
  expect(hide).toHaveBeenCalledOnce();
});
