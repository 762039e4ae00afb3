import { runInNewContext } from 'node:vm';
import { expect, test, vi } from 'vitest';
import { normalizeDesktopConfig } from './configuration/config.js';
import { runInPage } from './pages/run-in-page.js';
import { createMemoryShell } from './shell/memory.js';
import { beginState, liveMainWindow, state } from './state.js';
import { desktopText } from './texts/current-text.js';
import { ask } from './window/dialogs.js';

const PLACE = { title: 'Corvane', background: '#fff', width: 800, height: 600 };

function begin() {
  const shell = createMemoryShell({ folder: '/data' });
  beginState(shell);
  return shell;
}

test('texts follow the language as soon as it is stored', () => {
  begin();
  expect(desktopText('dialog.cancel')).toBe('Cancel');
  state.desktopRepositoryState = normalizeDesktopConfig({ preferences: { language: 'zh-CN' } });
  expect(desktopText('dialog.cancel')).toBe('取消');
});

test('dialogs belong to the main window until it goes', async () => {
  const shell = begin();
  const messageBox = vi.spyOn(shell, 'messageBox');
  const box = { type: 'info', message: 'Hello', buttons: ['OK'] } as const;
  const window = shell.createWindow(PLACE);
  state.mainWindow = window;
  // A dialog of a minimised window would not be seen.
  window.set({ minimized: true });
  await ask(box);
  expect(window.state().minimized).toBe(false);
  window.destroy();
  await ask(box);
  expect(messageBox.mock.calls).toEqual([
    [box, window],
    [box, undefined],
  ]);
  expect(liveMainWindow()).toBeNull();
});

test('a page is handed values, not code, and does not hold the app up', async () => {
  const shell = begin();
  const { page } = shell.createWindow(PLACE);
  shell.answers.run = (script) => runInNewContext(script);
  const text = '`${1}"</script>\u2028';
  expect(await runInPage(page, '(text, n) => text + n', [text, 1])).toBe(`${text}1`);
  shell.answers.run = () => new Promise(() => {});
  await expect(runInPage(page, '() => 1', [], { timeoutMs: 5 })).rejects.toThrow('in time');
});
