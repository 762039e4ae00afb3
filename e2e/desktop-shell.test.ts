import { mkdtemp } from 'node:fs/promises';
import { createServer } from 'node:http';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { SETTINGS_CHANNELS } from '../src/desktop/settings/bridge.js';
import { createChromiumShell } from '../src/desktop/shell/chromium/chromium-shell.js';
import type { Shell, ShellWindow } from '../src/desktop/shell/types.js';
import { listeningPort } from '../src/server/http/listen.js';
import { removeFolder } from '../src/server/testing/remove-folder.js';

const PAGE = `<title>Page</title>
  <a id="action" href="corvane://open-repository">Open</a>
  <a id="inside" href="/inside">Inside</a>
  <a id="outside" href="https://elsewhere.example/">Outside</a>
  <a id="new" href="https://elsewhere.example/new" target="_blank">New</a>`;

const server = createServer((_request, response) => {
  response.setHeader('Content-Type', 'text/html').end(PAGE);
});
let folder = '';
let origin = '';
let shell: Shell;
let window: ShellWindow;

beforeAll(async () => {
  folder = await mkdtemp(path.join(os.tmpdir(), 'corvane-shell-'));
  await new Promise<void>((resolve) => void server.listen(0, '127.0.0.1', resolve));
  origin = `http://127.0.0.1:${listeningPort(server)}`;
  shell = createChromiumShell({ headless: true });
  shell.setPath('sessionData', folder);
  window = shell.createWindow({ title: 'Notes', background: '#fff', width: 1000, height: 700 });
});

afterAll(async () => {
  // It ends Chromium first, and then would end the tests.
  const exit: unknown = Reflect.get(process, 'exit');
  const ended = vi.fn();
  Reflect.set(process, 'exit', ended);
  shell.exit(0);
  await vi.waitFor(() => expect(ended).toHaveBeenCalledWith(0), { timeout: 30_000 });
  Reflect.set(process, 'exit', exit);
  server.close();
  server.closeAllConnections();
  await removeFolder(folder);
});

async function click(id: string, how: MouseEventInit = {}): Promise<void> {
  const event = `new MouseEvent('click', ${JSON.stringify({ cancelable: true, ...how })})`;
  await window.page.run(`document.getElementById('${id}').dispatchEvent(${event})`);
}

test('pages move only where the program lets them', async () => {
  const wanted: string[] = [];
  window.page.onNavigate((url) => {
    wanted.push(url);
    return url.startsWith(origin);
  });
  window.page.onOpenWindow((url) => void wanted.push(url));

  const start = `data:text/html,${encodeURIComponent(`<h1>文档</h1>${PAGE}`)}`;
  expect(await window.page.load(start)).toBe(true);
  expect(await window.page.run('document.querySelector("h1").textContent')).toBe('文档');
  expect(await window.page.run('document.title')).toBe('Notes');
  await click('action');
  expect(window.page.url()).toBe(start);

  expect(await window.page.load(`${origin}/`)).toBe(true);
  for (const [index, id] of ['action', 'outside', 'new'].entries()) {
    await click(id);
    await expect.poll(() => wanted).toHaveLength(index + 2);
  }
  // In a new tab, as with the middle button.
  await click('outside', { ctrlKey: true });
  await expect.poll(() => wanted).toHaveLength(5);
  expect(await window.page.run('location.href')).toBe(`${origin}/`);
  await click('inside');
  await expect.poll(() => window.page.url()).toBe(`${origin}/inside`);
  expect(wanted).toEqual([
    'corvane://open-repository',
    'corvane://open-repository',
    'https://elsewhere.example/',
    'https://elsewhere.example/new',
    'https://elsewhere.example/',
    `${origin}/inside`,
  ]);
});

test('the latest address wins, also over text that is not saved', async () => {
  const { page } = window;
  await page.load(`${origin}/`);
  await page.run('addEventListener("beforeunload", (event) => event.preventDefault())');
  expect(await Promise.all([page.load(`${origin}/1`), page.load(`${origin}/2`)])).toEqual([
    false,
    true,
  ]);
  expect(await page.load('http://127.0.0.1:1/')).toBe(false);
});

test('a page that crashes comes back', async () => {
  const { page } = window;
  await page.load(`${origin}/`);
  expect(await page.load('chrome://crash')).toBe(false);
  await expect.poll(() => page.run('location.href')).toBe(`${origin}/`);
});

test('a page prints itself', async () => {
  await window.page.load(`${origin}/`);
  const pdf = await window.page.printPdf();
  expect(Buffer.from(pdf).toString('latin1', 0, 5)).toBe('%PDF-');
});

test('the settings reach the program through their bridge alone', async () => {
  const view = shell.createView({ settingsBridge: true });
  shell.onRequest(SETTINGS_CHANNELS.model, (from) => ({ isOwnPage: from === view.page }));
  shell.onRequest(SETTINGS_CHANNELS.action, () => {
    throw new Error('Unsupported');
  });
  const { page } = view;
  await page.load(`${origin}/settings`);
  expect(await page.run('corvaneSettings.getModel()')).toEqual({ isOwnPage: true });
  await expect(page.run('corvaneSettings.close()')).rejects.toThrow('Unsupported');
  expect(await page.run('Object.isFrozen(corvaneSettings)')).toBe(true);

  const listen = 'corvaneSettings.onShow(({ section }) => { document.title = section; })';
  await page.run(`void ${listen}`);
  page.push(SETTINGS_CHANNELS.show, { section: 'help' });
  expect(await page.run('document.title')).toBe('help');
  window.removeView(view);
  window.addView(view);
  expect(await page.run('document.title')).toBe('Page');
});
