import { expect, test } from 'vitest';
import { useTestServer } from '../testing/test-server.js';
import { repositoryFavoriteOperation } from './desktop.js';

const guide = { type: 'document', path: 'docs/guide.md' };
const docs = { type: 'directory', path: 'docs' };

test.each([
  [
    { action: 'add', type: 'document', path: './docs//guide.md' },
    { action: 'add', ...guide },
  ],
  [{ action: 'add', ...guide, path: 'notes.txt' }, null],
  [{ action: 'add', ...guide, scope: '/' }, null],
  [
    { action: 'replace', ...guide, toPath: 'a.md' },
    { action: 'replace', ...guide, toPath: 'a.md' },
  ],
  [{ action: 'replace', ...guide, toPath: '../a.md' }, null],
  [{ action: 'replace', ...guide }, null],
  [{ action: 'toggle', ...guide }, null],
  [
    { action: 'remove-many', entries: [guide, docs] },
    { action: 'remove-many', entries: [guide, docs] },
  ],
  [{ action: 'remove-many', entries: [guide, guide] }, null],
  [{ action: 'remove-many', entries: [] }, null],
  [[], null],
])('the favorites change %j is read as %j', (body, operation) => {
  expect(repositoryFavoriteOperation(body)).toEqual(operation);
});

test('a failure of the desktop app keeps its status', async () => {
  const failure = Object.assign(new Error('The settings are locked.'), { statusCode: 423 });
  const server = await useTestServer(undefined, {
    saveDesktopPreferences: () => Promise.reject(failure),
  });
  const answer = await server.post('/api/preferences', {});
  expect([answer.status, answer.json()]).toEqual([423, { error: 'The settings are locked.' }]);
});

test('the desktop app keeps preferences and favorites and records actions', async () => {
  const calls: unknown[] = [];
  const server = await useTestServer(undefined, {
    saveDesktopPreferences: async (patch) => ({ saved: patch }),
    getRepositoryFavorites: (repositoryRoot) => [docs, { type: 'document', path: repositoryRoot }],
    mutateRepositoryFavorite: (request) => {
      calls.push(request);
      return [guide];
    },
    recordTelemetryActions: async (actions) => Math.min(actions.length, 49),
  });
  const answer = async (asked: ReturnType<typeof server.ask>) => {
    const given = await asked;
    return [given.status, given.json()];
  };

  const preferences = { available: true, preferences: { saved: { colorMode: 'dark' } } };
  expect(await answer(server.post('/api/preferences', { colorMode: 'dark' }))).toEqual([
    200,
    preferences,
  ]);
  expect(await answer(server.ask('/api/preferences'))).toEqual([200, preferences]);

  expect(await answer(server.ask('/api/favorites'))).toEqual([
    200,
    { available: true, favorites: [docs] },
  ]);
  const operation = { action: 'add', ...guide };
  expect(await answer(server.post('/api/favorites', operation))).toEqual([
    200,
    { available: true, favorites: [guide] },
  ]);
  expect(calls).toEqual([{ repositoryRoot: server.root, operation }]);
  expect(await answer(server.post('/api/favorites', { action: 'add' }))).toEqual([
    400,
    { error: 'Invalid favorite operation' },
  ]);

  const send = (body: unknown) => answer(server.post('/api/telemetry', body));
  expect(await send({ actions: [{}] })).toEqual([202, { accepted: 1 }]);
  for (const refused of [
    { actions: [] },
    { actions: Array(50).fill(1) },
    { actions: Array(51).fill(1) },
    { actions: [{}], more: 1 },
  ]) {
    expect(await send(refused)).toEqual([400, { accepted: 0 }]);
  }
});

test('a server in a terminal says that nothing keeps them, before it reads a body', async () => {
  const server = await useTestServer();
  const post = { method: 'POST', body: 'no JSON' };
  const statuses = async (target: string) => [
    (await server.ask(target)).status,
    (await server.ask(target, post)).status,
  ];
  expect(await statuses('/api/preferences')).toEqual([200, 503]);
  expect(await statuses('/api/favorites')).toEqual([200, 503]);
  expect(await statuses('/api/telemetry')).toEqual([404, 404]);
  expect(await statuses('/api/restart')).toEqual([405, 503]);
  expect((await server.ask('/api/tool-status')).json()).toEqual({
    toolFingerprint: '',
    startupFingerprint: '',
    stale: false,
  });
});

test('a restart may name the port to come back on', async () => {
  const ports: unknown[] = [];
  const server = await useTestServer(undefined, { restartSelf: (port) => ports.push(port) });
  for (const query of ['', '?port=4317', '?port=0', '?port=70000', '?port=x']) {
    expect((await server.post(`/api/restart${query}`)).json()).toEqual({ restarting: true });
  }
  expect(ports).toEqual([undefined, 4317, undefined, undefined, undefined]);
});
