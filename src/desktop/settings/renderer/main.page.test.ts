import { beforeAll, expect, test, vi } from 'vitest';
import { commands, userEvent } from 'vitest/browser';
import { element } from '../../../../public/testing/element.js';
import type { SettingsBridge } from '../bridge.js';

const PREFERENCES = {
  language: 'en',
  colorMode: 'light',
  documentFont: 'system-sans',
  documentFontSize: 18,
  fileTreeMode: 'content',
  showDocumentTitles: false,
  gitRemoteCheckIntervalMinutes: 30,
};

function modelWith(preferences: object, language = 'en') {
  const articles = ['Repository files', 'Sync', 'Privacy?'];
  return {
    preferences: { ...PREFERENCES, ...preferences },
    resolvedLanguage: language,
    status: {},
    helpSections: articles.map((title, index) => ({
      id: index === 1 ? '' : ` ${title}`,
      title: `${title} (${language})`,
      body: ['<b>Text</b>'],
      links: [
        { url: 'https://notes.example', label: 'More' },
        { url: 'file:///notes', label: 'No' },
      ],
    })),
    shortcutGroups: [{ title: 'Documents', shortcuts: [{ keys: 'Command+W', action: 'Close' }] }],
  };
}

let push: (update: unknown) => void = () => undefined;
const bridge = {
  getModel: vi.fn<SettingsBridge['getModel']>(),
  updatePreferences: vi.fn<SettingsBridge['updatePreferences']>(),
  close: vi.fn<SettingsBridge['close']>(async () => undefined),
  checkForUpdates: vi.fn<SettingsBridge['checkForUpdates']>(),
  openExternal: vi.fn<SettingsBridge['openExternal']>(async () => undefined),
  onShow: (listener: (update: unknown) => void) => {
    push = listener;
    return () => undefined;
  },
};

const root = document.documentElement;
const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));
const saveStatus = () => element('.save-status').textContent;
const shownPanel = () => element('[data-panel]:not([hidden])').dataset['panel'];
const input = (name: string, value: string) => element(`[name="${name}"][value="${value}"]`);

beforeAll(async () => {
  const page = new DOMParser().parseFromString(
    await commands.readFile('src/desktop/settings/index.html'),
    'text/html',
  );
  root.dataset['settingsReady'] = 'false';
  document.body.replaceChildren(...page.body.children);
  Object.assign(window, { corvaneSettings: bridge });
  await import('./main.js');
});

test('the page waits for its first model, and shows it whole', () => {
  expect(root.dataset['settingsReady']).toBe('false');
  push({ model: modelWith({ documentFontSize: 23, gitRemoteCheckIntervalMinutes: 3 }) });
  expect(root.dataset).toMatchObject({ settingsReady: 'true', theme: 'light', colorMode: 'light' });
  expect(element('output').textContent).toBe('16 px');
  expect(element('select')).toHaveProperty('value', '10');

  push({ model: modelWith({}), section: 'nowhere' });
  const checked = [...document.querySelectorAll<HTMLInputElement>(':checked[type=radio]')];
  expect(checked.map(({ value }) => value)).toEqual([
    'en',
    'light',
    'system-sans',
    'content',
    'false',
  ]);
  expect(element('output').textContent).toBe('18 px');
  expect(element('select')).toHaveProperty('value', '30');
  expect(shownPanel()).toBe('general');
});

test('every preference is saved by the keyboard alone, one after the other', async () => {
  const stored = { ...PREFERENCES };
  let running = 0;
  bridge.updatePreferences.mockImplementation(async (patch) => {
    running += 1;
    expect(running).toBe(1);
    expect(saveStatus()).toBe('Saving…');
    await nextFrame();
    running -= 1;
    return { ok: true, preferences: Object.assign(stored, patch) };
  });
  push({ model: modelWith({}), section: 'general' });
  await nextFrame();
  expect(document.activeElement?.className).toBe('settings-content');
  element('select').focus();
  await userEvent.keyboard('{ArrowDown}');

  push({ section: 'appearance' });
  await nextFrame();
  await userEvent.keyboard('{Tab}{ArrowRight}{Tab}{ArrowRight}{Tab}{ArrowRight}');
  expect(root.dataset).toMatchObject({ theme: 'dark', colorMode: 'dark' });
  expect(element('output').textContent).toBe('19 px');

  push({ section: 'files' });
  await nextFrame();
  await userEvent.keyboard('{Tab}{ArrowDown}{Tab}{ArrowUp}');
  await expect.poll(saveStatus).toBe('Saved');
  expect(bridge.updatePreferences.mock.calls.flat()).toEqual([
    { gitRemoteCheckIntervalMinutes: 60 },
    { colorMode: 'dark' },
    { documentFont: 'reading-serif' },
    { documentFontSize: 19 },
    { fileTreeMode: 'all' },
    { showDocumentTitles: true },
  ]);
  await expect.poll(saveStatus).toBe('');
});

test('a choice that cannot be saved is taken back, later ones are not', async () => {
  push({ model: modelWith({}) });
  bridge.updatePreferences.mockRejectedValueOnce(new Error('The disk is full.'));
  bridge.updatePreferences.mockResolvedValueOnce({ ok: true });
  bridge.getModel.mockResolvedValueOnce(modelWith({}));
  input('colorMode', 'dark').click();
  input('documentFont', 'reading-serif').click();
  await expect.poll(saveStatus).toBe('Saved');
  expect(root.dataset['colorMode']).toBe('light');
  expect(input('colorMode', 'light')).toHaveProperty('checked', true);
  expect(input('documentFont', 'reading-serif')).toHaveProperty('checked', true);

  bridge.updatePreferences.mockRejectedValueOnce(new Error('The disk is full.'));
  bridge.getModel.mockRejectedValueOnce(new Error('The disk is full.'));
  input('colorMode', 'dark').click();
  await expect
    .poll(() => element('[role=alert]').textContent)
    .toBe('Unable to read Corvane settings.');
  expect(saveStatus()).toBe('Save failed');
});

test('a new language changes every text, and forgets no choice', async () => {
  push({ model: modelWith({}) });
  bridge.updatePreferences.mockResolvedValueOnce({
    ok: true,
    model: modelWith({ language: 'zh-CN' }, 'zh-CN'),
  });
  let finishSecond = (_answer: object) => {};
  bridge.updatePreferences.mockReturnValueOnce(
    new Promise((resolve) => {
      finishSecond = resolve;
    }),
  );
  input('language', 'zh-CN').click();
  expect(document.title).toBe('Corvane 设置与帮助');
  input('fileTreeMode', 'all').click();
  await expect.poll(() => element('.help-article h2').textContent).toContain('(zh-CN)');
  expect(root.lang).toBe('zh-CN');
  expect(element('#back').ariaLabel).toBe('返回 Corvane');
  expect(input('fileTreeMode', 'all')).toHaveProperty('checked', true);
  finishSecond({ ok: true });
  await expect.poll(saveStatus).toBe('已保存');
  push({ model: modelWith({}) });
});

test('help: its articles are reached, and the one that is read is marked', async () => {
  Object.assign(element('.settings-content').style, { height: '300px', overflow: 'auto' });
  push({ section: 'help' });
  await nextFrame();
  const entries = [...document.querySelectorAll<HTMLElement>('[data-anchor]')];
  const current = () => element('[aria-current=location]').textContent;
  expect(entries.map(({ dataset }) => dataset['anchor'])).toEqual([
    'help-repository-files',
    'help-2',
    'help-privacy',
  ]);
  expect(current()).toBe('Repository files (en)');
  expect(element('.help-text').innerText).toContain('<b>Text</b>');
  element('.settings-content').scrollTop = 10_000;
  await expect.poll(current).toBe('Privacy? (en)');
});

test('links open outside, and only those that may', () => {
  const links = document.querySelectorAll<HTMLElement>('#help-2 a');
  expect([...links].map(({ textContent }) => textContent)).toEqual(['More']);
  links[0]?.click();
  expect(bridge.openExternal.mock.calls).toEqual([['https://notes.example/']]);
});

test('the keys of the menu work here too', async () => {
  await userEvent.keyboard('{Control>},{/Control}');
  expect(shownPanel()).toBe('general');
  await userEvent.keyboard('{Control>}{Shift>}?{/Shift}{/Control}');
  expect(shownPanel()).toBe('shortcuts');
  expect(element('.shortcut').textContent).toBe('CloseCommand+W');
  await userEvent.keyboard('{Alt>}{Escape}{/Alt}');
  expect(bridge.close).not.toHaveBeenCalled();
  bridge.close.mockRejectedValueOnce(new Error('No window.'));
  await userEvent.keyboard('{Escape}');
  await expect
    .poll(() => element('[role=alert]').textContent)
    .toBe('Unable to return to the workspace.');
});

test('the status comes later, and updates are looked for on request', async () => {
  const panel = element('[data-panel=status]');
  const button = element('#check-for-updates');
  const result = () => element('#update-result').textContent;
  push({ model: modelWith({}), section: 'status' });
  expect(panel.ariaBusy).toBe('true');
  expect(element('.update-actions').hidden).toBe(true);
  const repository = { branch: { label: 'Branch', value: 'main', status: 'ok' } };
  push({ status: { updatesEnabled: true, repository } });
  expect(panel.ariaBusy).toBe('false');
  expect(element('#repository-status [data-tone=ok]').textContent).toBe('main');
  expect(element('#app-status').textContent).toMatch(/^No application version/);

  bridge.checkForUpdates.mockImplementationOnce(async () => {
    await nextFrame();
    await nextFrame();
    return { ok: true, result: { state: 'current' } };
  });
  await nextFrame();
  button.focus();
  await userEvent.keyboard('{Enter}');
  await expect.poll(result).toBe('Corvane is up to date.');
  expect(document.activeElement?.id).toBe(button.id);

  let answer = (_result: object) => {};
  bridge.checkForUpdates.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  button.click();
  expect(result()).toBe('Checking for updates…');
  push({ model: modelWith({ language: 'zh-CN' }, 'zh-CN') });
  answer({ ok: true, result: { state: 'error' } });
  await nextFrame();
  expect(result()).toBe('');
  expect(button).toHaveProperty('disabled', false);
});
