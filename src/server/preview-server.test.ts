import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { requireLocalRequest } from './http/access-checks.js';
import { isLocalRequestAddress, previewServerUrl } from './http/addresses.js';
import { fillWorkbenchPage } from './http/workbench-page.js';
import { useTestServer } from './testing/test-server.js';

test('the page is served with its start values; a foreign repository or worktree is refused', async () => {
  const server = await useTestServer({ 'README.md': '' }, { desktopPreferences: { a: '<b>' } });
  const page = await server.ask('/');
  expect(page.headers['content-type']).toBe('text/html; charset=utf-8');
  expect(page.text).toContain('window.CORVANE_INITIAL_REPO = "notes"');
  expect(page.text).toContain(String.raw`{"a":"\u003cb>"}`);
  expect(page.text).not.toContain('__CORVANE_');

  const rebound = await server.ask('/', { headers: { Host: 'example.org' } });
  expect(rebound).toMatchObject({ status: 403 });
  for (const query of ['repo=other', 'worktree=other']) {
    const refusal = await server.ask(`/?${query}`);
    expect([refusal.status, refusal.json()]).toEqual([
      404,
      { error: 'Repository is not available: other', code: 'repository_unavailable' },
    ]);
  }
});

test('only GET and POST, and only what is meant to be served', async () => {
  const server = await useTestServer();
  for (const method of ['DELETE', 'PUT', 'OPTIONS']) {
    expect((await server.ask('/', { method })).status).toBe(405);
  }
  for (const target of [
    '/index.html',
    '/App.js',
    '/styles/index.css',
    '//x/',
    '/%2e%2e/package.json',
  ]) {
    expect((await server.ask(target)).status, target).toBe(404);
  }
});

test('nothing but a file can be framed, and no element of a document reaches the API', async () => {
  const server = await useTestServer({ 'a.pdf': '' });
  const policy = { 'content-security-policy': "frame-ancestors 'none'" };
  for (const target of ['/', '/app.js', '/api/repos', '/x', '/raw']) {
    expect((await server.ask(target)).headers, target).toMatchObject(policy);
  }
  expect((await server.ask('/raw?file=a.pdf')).headers).not.toMatchObject(policy);

  const askAs = async (destination: string, target: string) =>
    (await server.ask(target, { headers: { 'Sec-Fetch-Dest': destination } })).status;
  expect(await askAs('image', '/api/watch?file=a.pdf')).toBe(403);
  expect(await askAs('empty', '/api/repos')).toBe(200);
  expect(await askAs('document', '/api/health')).toBe(200);
  expect(await askAs('iframe', '/raw?file=a.pdf')).toBe(200);
});

test('a server that ends lets a change finish, and does not wait for who only listens', async () => {
  let ended: Promise<void> | undefined;
  const server = await useTestServer(undefined, {
    saveDesktopPreferences: async () => {
      ended = server.server.end();
      await wait(300);
      return {};
    },
  });
  const stream = await fetch(`http://127.0.0.1:${server.port}/api/watch`);
  expect(await server.post('/api/preferences')).toMatchObject({ status: 200 });
  await ended;
  await expect(stream.text()).rejects.toThrow('terminated');
  await expect(server.post('/api/preferences')).rejects.toThrow();
});

test('anybody may ask for the server’s health', async () => {
  const server = await useTestServer();
  const answer = await server.ask('/api/health', { headers: { Origin: 'https://example.org' } });
  expect(answer.json()).toMatchObject({
    app: 'corvane',
    repoRoot: server.root,
    toolFingerprint: '',
    stale: false,
  });
});

test.each([
  [{}, null],
  [{ 'sec-fetch-site': 'none' }, null],
  [{ host: '127.0.0.1:4317', origin: 'http://127.0.0.1:4317' }, null],
  [{ 'sec-fetch-site': 'Same-Site' }, 'another site'],
  [{ host: '127.0.0.1:4318', origin: 'http://127.0.0.1:4317' }, 'another origin'],
  [{ host: 'example.org:4317', origin: 'http://example.org:4317' }, 'another origin'],
  [{ host: '127.0.0.1:99999' }, 'another origin'],
  [{ origin: 'null' }, 'Invalid request origin'],
])('a request with the headers %j is refused with %j', (headers, refusal) => {
  const check = () => requireLocalRequest({ headers, socket: { remoteAddress: '::1' } });
  if (refusal) expect(check).toThrow(refusal);
  else expect(check).not.toThrow();
});

test('only loopback addresses are local', () => {
  const local = ['127.0.0.1', '::1', '[::1]', '::ffff:127.0.0.1'];
  const addresses = [...local, '127.0.0.2', '', undefined];
  expect(addresses.filter(isLocalRequestAddress)).toEqual(local);
});

test('a document’s name can neither end the page’s script nor fill another placeholder', () => {
  const initialFile = '</script>$&__CORVANE_CAN_EDIT__.md';
  const page = fillWorkbenchPage('[__CORVANE_INITIAL_FILE__, __CORVANE_CAN_EDIT__]', {
    initialFile,
    initialRepo: '',
    worktreeId: '',
    canEdit: false,
    desktopPreferences: null,
    telemetryEnabled: false,
    assetVersion: '',
  });
  expect(page).not.toContain('<');
  expect(JSON.parse(page)).toEqual([initialFile, false]);
});

test('the page’s address names repository and document', () => {
  expect(previewServerUrl({ port: 4317, repoId: 'docs', relativePath: 'notes/a b.md' })).toBe(
    'http://127.0.0.1:4317/?repo=docs&file=notes%2Fa+b.md',
  );
  expect(previewServerUrl({ port: 4317 })).toBe('http://127.0.0.1:4317/');
});
