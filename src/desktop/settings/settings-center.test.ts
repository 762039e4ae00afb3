import { beforeEach, expect, test, vi } from 'vitest';
import type { UserPreferences } from '../../types/preferences.js';
import type { MemoryPage } from '../shell/memory-page.js';
import { createMemoryShell, type MemoryShell } from '../shell/memory.js';
import { SETTINGS_CHANNELS } from './bridge.js';
import { createSettingsCenterController, type SettingsCenter } from './settings-center.js';

let shell: MemoryShell;
let stored: Partial<UserPreferences>;
let center: SettingsCenter;
const getStatus = vi.fn<(language: string) => Promise<object>>();

beforeEach(() => {
  shell = createMemoryShell({ folder: '/data' });
  stored = {};
  getStatus.mockReset();
  getStatus.mockImplementation(async (language) => ({ language }));
  center = createSettingsCenterController({
    shell,
    mainWindow: shell.createWindow({ title: '', background: '', width: 900.4, height: 700.6 }),
    getPreferences: () => stored,
    savePreferences: async (patch) => (stored = { ...stored, ...patch }),
    getStatus,
    getContent: (language) => ({
      helpSections: [{ id: 'help', title: language, body: [] }],
      shortcutGroups: [],
    }),
    checkForUpdates: async () => ({ state: 'current' }),
  });
});

function mainWindow() {
  const [window] = shell.createdWindows;
  if (!window) throw new Error('There is no window.');
  return window;
}

function settingsPage(): MemoryPage {
  const [view] = shell.createdViews;
  if (!view) throw new Error('The settings were never shown.');
  return view.page;
}

const pushed = () => settingsPage().pushed.map(([, update]) => update);

/** An answer that comes when the test says so. */
function later<T>(): { readonly promise: Promise<T>; readonly resolve: (value: T) => void } {
  let resolve = (_value: T) => {};
  const promise = new Promise<T>((settle) => {
    resolve = settle;
  });
  return { promise, resolve };
}

test('the settings lie over the whole window; their status follows', async () => {
  stored = { colorMode: 'dark' };
  expect(await center.show(' STATUS ')).toMatchObject({ shown: true, section: 'status' });
  const [view] = shell.createdViews;
  expect(mainWindow().views).toEqual([view]);
  expect(view?.bounds).toEqual({ x: 0, y: 0, width: 900, height: 701 });
  expect(shell.calls.find(([operation]) => operation === 'page.run')?.[1]).toContain(
    '"dark","dark"',
  );
  await expect.poll(pushed).toHaveLength(2);
  expect(pushed()).toEqual([
    {
      section: 'status',
      model: expect.objectContaining({ resolvedLanguage: 'en', status: {} }),
    },
    { status: { language: 'en' } },
  ]);

  // What loads below them does not keep the keyboard.
  await mainWindow().page.load('http://127.0.0.1/');
  expect(shell.calls.at(-1)).toEqual(['page.focus']);

  mainWindow().change({ content: { width: 800, height: 600 } });
  center.resize();
  expect(view?.bounds).toMatchObject({ width: 800, height: 600 });
  expect(center.hide()).toBe(true);
  expect(mainWindow().views).toEqual([]);
  await center.show();
  expect(center.section).toBe('general');
  expect(shell.calls.filter(([, url]) => String(url).startsWith('file:'))).toHaveLength(1);
});

test('only the latest of two shows counts, and none after a hide', async () => {
  const shows = [center.show('help'), center.show('files')];
  expect(await Promise.all(shows)).toMatchObject([
    { shown: false, section: 'files' },
    { shown: true, section: 'files' },
  ]);
  center.hide();
  const overtaken = center.show();
  center.hide();
  expect(await overtaken).toEqual({ shown: false, section: 'general' });
  expect(mainWindow().views).toEqual([]);
});

test('a page that does not load can be tried again', async () => {
  shell.answers.load = () => false;
  await expect(center.show()).rejects.toThrow('could not be loaded');
  expect(center.visible).toBe(false);
  shell.answers.load = () => true;
  expect(await center.show()).toMatchObject({ shown: true });
});

test('a status that comes too late is dropped', async () => {
  await center.show();
  await expect.poll(pushed).toHaveLength(2);
  const { promise, resolve } = later<object>();
  getStatus.mockReturnValueOnce(promise);
  const refreshed = center.refresh();
  const answer = await settingsPage().request(SETTINGS_CHANNELS.preferences, { language: 'zh-CN' });
  expect(answer).toMatchObject({
    ok: true,
    preferences: { language: 'zh-CN' },
    model: {
      resolvedLanguage: 'zh-CN',
      status: { language: 'zh-CN' },
      helpSections: [{ title: 'zh-CN' }],
    },
  });
  resolve({ language: 'en' });
  expect(await refreshed).toBe(false);
  expect(await center.refresh()).toBe(true);
  expect(pushed().slice(2)).toEqual([{ status: { language: 'zh-CN' } }]);
  center.hide();
  expect(await center.refresh()).toBe(false);
});

test.each<[string, unknown, object, object]>([
  ['unknown keys', { theme: 'dark' }, { ok: false }, {}],
  ['a size out of range', { documentFontSize: 99 }, { ok: true }, { documentFontSize: 16 }],
  ['one good key', { colorMode: 'dark', mode: 'live' }, { ok: true }, { colorMode: 'dark' }],
])('a change with %s', async (_name, patch, answer, saved) => {
  await center.show();
  const answered = await settingsPage().request(SETTINGS_CHANNELS.preferences, patch);
  expect(answered).toMatchObject(answer);
  expect(answered).not.toHaveProperty('model');
  expect(stored).toEqual(saved);
});

test('the page may ask for three things, and nobody else for any', async () => {
  await center.show();
  const act = (action: unknown) => settingsPage().request(SETTINGS_CHANNELS.action, action);
  expect(await act({ type: 'check-for-updates' })).toEqual({
    ok: true,
    result: { state: 'current' },
  });
  await act({ type: 'open-external', url: 'mailto:team@notes.example' });
  expect(shell.calls.at(-1)).toEqual(['openExternal', 'mailto:team@notes.example']);
  for (const action of [{ type: 'open-external', url: 'file:///etc/passwd' }, 'quit', null]) {
    await expect(act(action)).rejects.toThrow('Unsupported settings center action.');
  }
  const stranger = mainWindow().page.request(SETTINGS_CHANNELS.model, undefined);
  await expect(stranger).rejects.toThrow('not authorized');
  expect(await act('close')).toEqual({ ok: true });
  expect(center.visible).toBe(false);
});

test('the page goes nowhere: links open outside, or not at all', async () => {
  await center.show();
  const page = settingsPage();
  expect(page.navigate(`${page.url()}#help-sync`)).toBe(true);
  const others = ['https://notes.example/', 'file:///etc/passwd', `${page.url()}?x`, 'corvane:x'];
  expect(others.map((url) => page.navigate(url))).toEqual([false, false, false, false]);
  page.openWindow('http://notes.example/new');
  const opened = shell.calls.filter(([operation]) => operation === 'openExternal');
  expect(opened.map(([, url]) => url)).toEqual([
    'https://notes.example/',
    'http://notes.example/new',
  ]);
});

test('the end is final', async () => {
  await center.show();
  const page = settingsPage();
  center.destroy();
  center.destroy();
  expect(shell.calls.filter(([operation]) => operation === 'view.close')).toHaveLength(1);
  expect([center.hide(), center.resize(), await center.refresh()]).toEqual([false, false, false]);
  await expect(center.show()).rejects.toThrow('has been destroyed');
  await expect(page.request(SETTINGS_CHANNELS.model, undefined)).rejects.toThrow('Nobody answers');
});
