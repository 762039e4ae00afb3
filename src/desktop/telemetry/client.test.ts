import { once } from 'node:events';
import { mkdtemp, readdir, readFile, writeFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { listeningPort } from '../../server/http/listen.js';
import { removeFolder } from '../../server/testing/remove-folder.js';
import { createTelemetryClient, type TelemetryClientOptions } from './client.js';
import { createTelemetryUploadScheduler } from './upload-scheduler.js';

const HOUR = 3_600_000;

let folder = '';
let clock = Date.parse('2026-03-05T12:00:00.000Z');
let intake: Server;
let endpoint = '';
/** What the intake answers, and the batches it was sent. */
let status = 204;
let batches: { readonly event_name: string; readonly properties: Record<string, unknown> }[][] = [];

beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'corvane-telemetry-'));
  clock = Date.parse('2026-03-05T12:00:00.000Z');
  status = 204;
  batches = [];
  intake = createServer((request, response) => {
    let body = '';
    request.on('data', (chunk) => (body += String(chunk)));
    request.on('end', () => {
      if (status === 0) return;
      if (request.method === 'GET') return response.end('Please sign in.');
      batches.push(JSON.parse(body).events);
      response.writeHead(status, { location: '/sign-in' }).end();
    });
  });
  intake.listen(0, '127.0.0.1');
  await once(intake, 'listening');
  endpoint = `http://127.0.0.1:${listeningPort(intake)}/events`;
});

afterEach(async () => {
  intake.closeAllConnections();
  intake.close();
  await removeFolder(folder);
});

function client(options: TelemetryClientOptions = {}) {
  return createTelemetryClient({
    enabled: true,
    userDataDir: folder,
    buildInfo: { version: '2.0.0', buildId: 'build.7' },
    endpoint,
    platform: 'darwin',
    arch: 'arm64',
    osVersion: '14.5.0',
    now: () => new Date(clock),
    ...options,
  });
}

const names = () => batches.map((batch) => batch.map((event) => event.event_name));

test('a launch counts while the files are read, and survives the next start', async () => {
  const telemetry = client();
  expect(telemetry.recordLaunch('manual')).toBe(false);
  const ready = telemetry.initialize();
  expect(telemetry.recordLaunch('manual')).toBe(true);
  expect(await ready).toBe(true);
  telemetry.recordRepositoryOpened('/repositories/plans/.git', { switched: true });
  telemetry.recordRepositoryOpened('/repositories/plans/.git');
  await telemetry.checkpoint();
  expect(await readdir(folder)).toEqual(['telemetry-queue.json', 'telemetry-state.json']);
  expect(await readFile(path.join(folder, 'telemetry-state.json'), 'utf8')).not.toContain('plans');

  const next = client({ buildInfo: { version: '2.1.0', buildId: 'build.8' } });
  await next.initialize();
  const { state, queue } = next.snapshot() ?? {};
  expect(Object.values(state?.days ?? {})).toMatchObject([
    { launchCount: 1, repositoryOpenCount: 2, repositorySwitchCount: 1 },
  ]);
  expect(queue?.events.map(({ properties }) => properties.reason ?? properties.state)).toEqual([
    'first_observed',
    'completed',
  ]);
});

test('a write that was cut off is taken up again', async () => {
  const telemetry = client();
  await telemetry.initialize();
  telemetry.recordLaunch();
  const { state, queue } = telemetry.snapshot() ?? {};
  const checkpoint = JSON.stringify({ schemaVersion: 1, state, queue });
  await writeFile(path.join(folder, 'telemetry-checkpoint.json'), checkpoint);
  for (const name of ['telemetry-state.json', 'telemetry-state.json.tmp']) {
    await writeFile(path.join(folder, name), '{"half":');
  }
  const next = client();
  await next.initialize();
  expect(next.snapshot()?.state.days['2026-03-05']?.launchCount).toBe(1);
  expect(await readdir(folder)).toEqual(['telemetry-queue.json', 'telemetry-state.json']);
});

test.each([503, 302])(
  'a day is summed up when it is over, and sent after a %d too',
  async (failure) => {
    const telemetry = client();
    await telemetry.initialize();
    telemetry.recordLaunch();
    clock += 24 * HOUR;
    telemetry.recordLaunch();
    status = failure;
    expect(await telemetry.flush()).toBe(false);
    expect(telemetry.snapshot()?.queue.retryAttempt).toBe(1);
    status = 204;
    clock += 29_000;
    expect(await telemetry.flush()).toBe(false);
    clock += 1000;
    expect(await telemetry.flush()).toBe(true);
    expect(names()).toHaveLength(2);
    expect(names()[1]).toEqual(['tessen.installation.observed', 'tessen.daily.summary']);
    expect(telemetry.snapshot()).toMatchObject({
      state: { days: { '2026-03-05': { lastUploadedRevision: 1 } } },
      queue: { events: [], retryAttempt: 0, nextRetryAt: '' },
    });
  },
);

test('a day goes on counting after a flight back over the date line', async () => {
  const telemetry = client();
  await telemetry.initialize();
  telemetry.recordRepositoryOpened('/repositories/plans/.git');
  clock += 24 * HOUR;
  telemetry.recordRepositoryOpened('/repositories/plans/.git');
  clock -= 24 * HOUR;
  telemetry.recordLaunch();
  await telemetry.queueDailySummary();
  expect(telemetry.snapshot()?.queue.events.at(-1)?.properties).toMatchObject({
    summary_date: '2026-03-05',
    launch_count: 1,
  });
});

test('large queues leave in several requests', async () => {
  const telemetry = client();
  await telemetry.initialize();
  for (let index = 0; index < 119; index += 1) {
    telemetry.recordUpdateState({
      state: 'check_started',
      trigger: 'manual',
      from_version: '2.0.0',
    });
  }
  expect(await telemetry.flush()).toBe(true);
  expect(batches.map((batch) => batch.length)).toEqual([100, 20]);
});

test('a folder that cannot be written switches the client off', async () => {
  const file = path.join(folder, 'file');
  await writeFile(file, '');
  const telemetry = client({ userDataDir: path.join(file, 'folder') });
  expect(await telemetry.initialize()).toBe(false);
  expect([telemetry.enabled, telemetry.recordLaunch()]).toEqual([false, false]);
});

test.each<TelemetryClientOptions>([
  { enabled: false },
  { platform: 'linux' },
  { buildInfo: { version: '2.0', buildId: 'build.7' } },
  { buildInfo: { version: '2.0.0', buildId: 'my build' } },
])('nothing is counted with %j', async (options) => {
  const telemetry = client(options);
  expect(await telemetry.initialize()).toBe(false);
  expect([telemetry.enabled, telemetry.recordLaunch()]).toEqual([false, false]);
  expect(await readdir(folder)).toEqual([]);
});

test('a pass that fails is followed by others', async () => {
  const telemetry = client();
  await telemetry.initialize();
  const beforeQueueDailySummary = vi.fn().mockImplementationOnce(() => {
    throw new Error('The window is gone.');
  });
  const scheduler = createTelemetryUploadScheduler({ telemetry, beforeQueueDailySummary });
  expect(await scheduler.flushNow()).toBe(false);
  expect(await scheduler.flushNow()).toBe(true);
});

test('an intake that never answers costs a quit no more than its time', async () => {
  const telemetry = client();
  await telemetry.initialize();
  status = 0;
  const beforeQueueDailySummary = vi.fn();
  const scheduler = createTelemetryUploadScheduler({
    telemetry,
    beforeQueueDailySummary,
    shutdownUploadTimeoutMs: 100,
  });
  expect([scheduler.start(), scheduler.start()]).toEqual([true, false]);
  expect(scheduler.flushNow()).toBe(scheduler.flushNow());
  const start = performance.now();
  telemetry.recordLaunch();
  await scheduler.shutdown();
  expect(performance.now() - start).toBeLessThan(2000);
  expect(beforeQueueDailySummary).toHaveBeenCalledTimes(1);
  const stored = await readFile(path.join(folder, 'telemetry-queue.json'), 'utf8');
  expect(stored).toContain('tessen.daily.summary');
});
