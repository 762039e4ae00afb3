import { expect, test } from 'vitest';
import { createMemoryShell } from './memory.js';

const PLACE = { title: 'Corvane', background: '#fff', width: 800, height: 600 };

test('notes in one order what shell, windows and pages are asked', async () => {
  const shell = createMemoryShell({ folder: '/data' });
  shell.registerScheme('corvane');
  const window = shell.createWindow(PLACE);
  await window.page.load('http://127.0.0.1/');
  window.destroy();
  shell.quit();
  expect(shell.calls).toEqual([
    ['registerScheme', 'corvane'],
    ['createWindow', PLACE],
    ['page.load', 'http://127.0.0.1/'],
    ['window.destroy'],
    ['quit'],
    ['exit', 0],
  ]);
});

test('asks the program before its user closes, quits or moves on', () => {
  const shell = createMemoryShell({ folder: '/data' });
  shell.createWindow(PLACE);
  const [window] = shell.createdWindows;
  window?.onClose(() => false);
  window?.page.onNavigate((url) => url.startsWith('http://127.0.0.1'));
  window?.page.onKey(({ key, control }) => control && key === 'o');
  shell.onQuit(() => false);
  shell.quit();

  expect(window?.close()).toBe(false);
  expect(window?.page.navigate('https://elsewhere.example/')).toBe(false);
  expect(window?.page.press('o', { control: true })).toBe(true);
  expect(window?.page.press('o')).toBe(false);
  expect(shell.calls).not.toContainEqual(['exit', 0]);
});

test('chooses only what the menu offers', () => {
  const shell = createMemoryShell({ folder: '/data' });
  const chosen: string[] = [];
  const item = (label: string, enabled: boolean) => ({
    label,
    enabled,
    click: () => void chosen.push(label),
  });
  shell.setMenu([
    {
      label: 'View',
      items: ['separator', { label: 'Tabs', items: [item('Next', true), item('Last', false)] }],
    },
  ]);
  expect(shell.choose('View', 'Tabs', 'Next')).toBe(true);
  expect(shell.choose('View', 'Tabs', 'Last')).toBe(false);
  expect(shell.choose('View', 'Next')).toBe(false);
  expect(chosen).toEqual(['Next']);
});
