import { beforeEach, expect, test } from 'vitest';
import type { MemoryPage } from '../shell/memory-page.js';
import { createMemoryShell, type MemoryShell } from '../shell/memory.js';
import { beginState, state } from '../state.js';
import { pretendOpenRepository } from '../testing/open-repository.js';
import {
  classifyDesktopNavigation,
  guardNavigation,
  isDesktopActionUrl,
  reloadMainPage,
} from './navigation.js';

const WORKBENCH = 'http://127.0.0.1:4317/?repo=notes';

let shell: MemoryShell;
let page: MemoryPage;

beforeEach(async () => {
  shell = createMemoryShell({ folder: '/data' });
  beginState(shell);
  state.mainWindow = shell.createWindow({ title: '', background: '', width: 1280, height: 860 });
  guardNavigation(state.mainWindow);
  for (const window of shell.createdWindows) page = window.page;
  await page.load(WORKBENCH);
});

test.each([
  ['/raw?path=a.pdf', 'internal'],
  ['http://127.0.0.1:4318/', 'external'],
  ['mailto:ann@notes.example', 'external'],
  ['file:///etc/passwd', 'blocked'],
  ['data:text/html,x', 'blocked'],
  ['javascript:alert(1)', 'blocked'],
  ['corvane://open?repo=ann/notes', 'blocked'],
])('%s is %s', (target, expected) => {
  const targetUrl = URL.canParse(target) ? target : new URL(target, WORKBENCH).href;
  expect(classifyDesktopNavigation({ currentUrl: WORKBENCH, targetUrl })).toBe(expected);
});

test('an action is carried out, and the page stays; no deep link is one, nor a new window', async () => {
  state.isRepositoryPanelOpen = true;
  page.openWindow('corvane://close-repositories');
  expect(state.isRepositoryPanelOpen).toBe(true);
  expect(page.navigate('corvane://close-repositories')).toBe(false);
  expect(state.isRepositoryPanelOpen).toBe(false);
  expect(isDesktopActionUrl('tessen://close-repositories')).toBe(false);

  const calls = shell.calls.length;
  page.openWindow('corvane://open?repo=ann/notes');
  page.openWindow('https://elsewhere.example/');
  expect(shell.calls.slice(calls)).toEqual([['openExternal', 'https://elsewhere.example/']]);
});

test.each([
  ['/raw?repo=notes&file=a.html', '/?repo=notes&file=a.html'],
  // What "b.md" means in a PDF.
  ['/b.md', '/'],
])('a link to %s opens the workbench, never a page of its own', async (link, address) => {
  const { origin } = new URL(WORKBENCH);
  page.openWindow(origin + link);
  await expect.poll(() => page.url()).toBe(origin + address);
});

test('what was typed is saved before the page loads again', async () => {
  pretendOpenRepository('/notes');
  const calls = shell.calls.length;
  await reloadMainPage();
  expect(shell.calls.slice(calls)).toEqual([
    ['page.run', expect.stringContaining('corvaneSaveEdits')],
    ['page.load', WORKBENCH],
  ]);
});
