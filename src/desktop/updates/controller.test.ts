import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { normalizeBuildInfo } from '../../build-info.js';
import { listeningPort } from '../../server/http/listen.js';
import type { UpdateStatus } from '../../types/update-status.js';
import { createMemoryShell } from '../shell/memory.js';
import type { UpdateTelemetryState } from '../telemetry/update-properties.js';
import { createDesktopUpdateController, type UpdateControllerOptions } from './controller.js';
import type { UpdatePreferences } from './remembered-versions.js';

let feed: Server;
let baseUrl = '';
/** What the feed holds for every channel and platform; null for nothing. */
let published: object | null = null;
let asked: (string | undefined)[] = [];
let statuses: UpdateStatus[] = [];
let messages: string[] = [];
let records: UpdateTelemetryState[] = [];
let stored: UpdatePreferences = {};

beforeEach(async () => {
  asked = [];
  statuses = [];
  messages = [];
  records = [];
  stored = {};
  feed = createServer((request, response) => {
    asked.push(request.url);
    response.writeHead(published ? 200 : 503).end(JSON.stringify(published));
  });
  feed.listen(0, '127.0.0.1');
  await once(feed, 'listening');
  baseUrl = `http://127.0.0.1:${listeningPort(feed)}/feed//`;
});

afterEach(() => void feed.close());

function release(version: string, fields: object = {}) {
  const files = { zip: { url: 'https://corvane.example/app.zip' } };
  return {
    releaseTrack: 'public',
    channel: 'stable',
    platform: 'win32-x64',
    version,
    files,
    ...fields,
  };
}

function controller(
  options: Partial<UpdateControllerOptions> = {},
  create = createDesktopUpdateController,
) {
  const unexpected = () => Promise.reject(new Error('not expected'));
  return create({
    buildInfo: normalizeBuildInfo({ version: '3.0.1', distribution: 'official' }),
    isPackaged: true,
    platform: 'win32',
    arch: 'x64',
    environment: { CORVANE_UPDATE_BASE_URL: baseUrl },
    translate: (key, { version = '' } = {}) => `${key}${version && ` ${version}`}`,
    showMessage: async (message) => messages.push(message),
    showUpdateStatus: (status) => statuses.push(status),
    recordUpdateState: async (state) => records.push(state),
    getUpdatePreferences: () => stored,
    saveUpdatePreferences: async (patch) => (stored = { ...stored, ...patch }),
    getDevelopmentHandoff: () => null,
    saveDevelopmentHandoff: unexpected,
    prepareDevelopmentHandoffUpdate: unexpected,
    prepareWindowsUpdate: async () => async () => undefined,
    prepareMacUpdateInstallation: unexpected,
    cleanupMacUpdateCache: async () => ({ complete: true }),
    requestQuitForUpdate: async () => undefined,
    ...options,
  });
}

const states = () => statuses.map(({ state }) => state);

test('a newer release is fetched at once and installed at the quit', async () => {
  published = release('3.1.0');
  const launch = vi.fn(async () => undefined);
  const updates = controller({ prepareWindowsUpdate: async () => launch });
  expect(await updates.checkForUpdates()).toBe('downloaded');
  expect(asked).toEqual(['/feed/stable/win32-x64/latest.json']);
  expect(states()).toEqual(['available', 'downloading', 'downloaded']);
  expect(stored.updateAvailableVersion).toBe('3.1.0');
  expect(await updates.checkForUpdates()).toBe('downloaded');
  expect(await updates.handleUpdateAction()).toBe('install-now');
  expect(updates.hasPendingUpdateOnQuit()).toBe(true);
  await updates.installPendingUpdateOnQuit();
  await updates.installPendingUpdateOnQuit();
  expect(launch).toHaveBeenCalledTimes(2);
  expect(records.filter(({ state }) => state === 'install_started')).toHaveLength(1);
});

test.each([
  [null, 'error', 'updates.checkFailed'],
  [[], 'error', 'updates.manifestInvalid'],
  [release('3.1.0', { releaseTrack: 'internal' }), 'error', 'updates.manifestTrackMismatch'],
  [release('3.1.0', { channel: 'Stable' }), 'error', 'updates.manifestChannelMismatch'],
  [release('3.1.0', { platform: 'win32-arm64' }), 'error', 'updates.manifestPlatformMismatch'],
  [release('3.1'), 'error', 'updates.manifestVersionInvalid'],
  [release('3.1.0', { files: {} }), 'error', 'updates.packageUrlMissing'],
  [release('3.0.1-beta.1'), 'current', 'updates.current'],
])('with %j published a check answers %s', async (manifest, result, message) => {
  published = manifest;
  stored = { updateAvailableVersion: '3.0.0' };
  expect(await controller().checkForUpdates({ manual: true })).toBe(result);
  expect(messages).toEqual([message]);
  expect(stored.updateAvailableVersion).toBe(result === 'current' ? '' : '3.0.0');
  expect(await controller().checkForUpdates()).toBe(result);
  expect(messages).toHaveLength(1);
});

test.each<[Partial<UpdateControllerOptions>, string, string]>([
  [{ platform: 'linux' }, 'unsupported', 'updates.unsupportedPlatform'],
  [{ environment: { CORVANE_PORTABLE: '1' } }, 'unsupported', 'updates.unsupportedPlatform'],
  [{ isPackaged: false }, 'disabled', 'updates.disabledDevelopmentMode'],
  [{ buildInfo: normalizeBuildInfo({}) }, 'disabled', 'updates.disabledSourceBuild'],
  [{ buildInfo: normalizeBuildInfo({ dev: true }) }, 'disabled', 'updates.disabledDevBuild'],
  // Built without the team that signs the official app.
  [
    { buildInfo: normalizeBuildInfo({ dev: true }), platform: 'darwin' },
    'disabled',
    'updates.disabledNoTrack',
  ],
  [
    { environment: { CORVANE_UPDATE_BASE_URL: 'http://feed.example' } },
    'error',
    'updates.checkFailed',
  ],
])('%o gets no updates', async (options, result, message) => {
  published = release('3.1.0');
  expect(await controller(options).checkForUpdates({ manual: true })).toBe(result);
  expect([messages, asked]).toEqual([[message], []]);
});

test('without a network the reason is told', async () => {
  feed.close();
  await controller().checkForUpdates({ manual: true });
  expect(statuses.at(-1)?.detail).toContain('ECONNREFUSED');
  // What a server with several addresses gives.
  const cause = new AggregateError([new Error('connect ENETUNREACH')]);
  const prepareWindowsUpdate = () => Promise.reject(new TypeError('fetch failed', { cause }));
  const fetchFn = async () => new Response(JSON.stringify(release('3.1.0')));
  await controller({ fetchFn, prepareWindowsUpdate }).checkForUpdates();
  expect(statuses.at(-1)?.detail).toBe('connect ENETUNREACH');
});

test('an update that an earlier run found is asked for again', async () => {
  stored = { updateAvailableVersion: '3.0.0', updateRequestedVersion: '3.2.0' };
  published = null;
  const updates = controller();
  expect(updates.restoreKnownUpdate()).toBe(true);
  expect(await updates.handleUpdateAction()).toBe('error');
  expect(statuses.at(-1)).toMatchObject({ message: 'updates.checkIncomplete 3.2.0' });
  published = release('3.2.0');
  expect(await updates.handleUpdateAction()).toBe('downloaded');
});

test('a failed preparation is tried again by the user', async () => {
  published = release('3.1.0');
  const prepareWindowsUpdate = vi
    .fn<UpdateControllerOptions['prepareWindowsUpdate']>()
    .mockRejectedValueOnce(new Error('disk full'))
    .mockResolvedValue(async () => undefined);
  const updates = controller({ prepareWindowsUpdate });
  expect(await updates.checkForUpdates()).toBe('error');
  expect(statuses.at(-1)).toMatchObject({
    manual: false,
    message: 'updates.prepareFailedRetry 3.1.0',
    detail: 'disk full',
  });
  expect(await updates.handleUpdateAction()).toBe('downloaded');
});

test('on macOS the platform’s own updater downloads and installs', async () => {
  published = release('3.1.0', { platform: 'darwin-universal' });
  const shell = createMemoryShell({ folder: '/', platform: 'darwin' });
  const updates = controller({
    platform: 'darwin',
    updater: shell.mac?.updater,
    macErrorDelayMs: 20,
    macQuitPatienceMs: 20,
    prepareMacUpdateInstallation: async () => undefined,
  });
  expect(await updates.checkForUpdates()).toBe('downloading');
  expect(await updates.checkForUpdates()).toBe('busy');
  shell.tellUpdater('error', new Error('offline'));
  shell.tellUpdater('downloaded', 'Corvane 3.1.0', '');
  await new Promise((resolve) => void setTimeout(resolve, 40));
  expect(states()).toEqual(['available', 'downloading', 'downloaded']);
  // The updater does not end this process, so the app has to.
  await updates.installPendingUpdateOnQuit();
  expect(shell.calls.flat()).toContain('updater.quitAndInstall');
});

test('a development build on macOS gives way to an internal one, and keeps which', async () => {
  const identity = { releaseTrack: 'internal', channel: 'internal-stable', commit: 'abcdef1' };
  published = release('3.1.0', { ...identity, platform: 'darwin-universal', buildId: 'b2' });
  vi.stubEnv('CORVANE_MAC_TEAM_IDENTIFIER', 'TEAM');
  vi.resetModules();
  const { createDesktopUpdateController: create } = await import('./controller.js');
  vi.unstubAllEnvs();
  let receipt: unknown = null;
  const save = vi
    .fn<UpdateControllerOptions['saveDevelopmentHandoff']>()
    .mockRejectedValueOnce(new Error('disk full'))
    .mockImplementation(async (next) => (receipt = next));
  const options: Partial<UpdateControllerOptions> = {
    buildInfo: normalizeBuildInfo({ version: '3.0.1', dev: true }),
    platform: 'darwin',
    getDevelopmentHandoff: () => receipt,
    saveDevelopmentHandoff: save,
    prepareDevelopmentHandoffUpdate: async () => async () => undefined,
  };
  const updates = controller(options, create);
  expect(await updates.checkForUpdates()).toBe('error');
  expect(statuses.at(-1)?.message).toBe('updates.saveChoiceFailedRetry 3.1.0');
  expect(await updates.handleUpdateAction()).toBe('downloaded');
  expect(receipt).toMatchObject({ version: '3.1.0', buildId: 'b2', commit: 'abcdef1' });

  const next = controller(options, create);
  expect(next.restoreKnownUpdate()).toBe(true);
  expect(statuses.at(-1)?.message).toBe('updates.handoffAvailableVersion 3.1.0');
  expect(await next.checkForUpdates()).toBe('downloaded');
  expect(save).toHaveBeenCalledTimes(2);
  expect(stored).toEqual({});
});

test('a check that began by itself answers the user who asks for one meanwhile', async () => {
  published = release('3.0.1');
  const updates = controller();
  const results = [updates.checkForUpdates(), updates.checkForUpdates({ manual: true })];
  expect(await Promise.all(results)).toEqual(['current', 'current']);
  expect(messages).toEqual(['updates.current']);
  expect(asked).toHaveLength(1);
});

test('an update that is ready stays shown when a check fails, and goes when it is withdrawn', async () => {
  published = release('3.1.0');
  const updates = controller();
  await updates.checkForUpdates();
  published = null;
  expect(await updates.checkForUpdates({ manual: true })).toBe('error');
  expect(states().slice(-2)).toEqual(['error', 'downloaded']);
  published = release('3.0.1');
  await updates.checkForUpdates();
  expect(states().at(-1)).toBe('current');
});
