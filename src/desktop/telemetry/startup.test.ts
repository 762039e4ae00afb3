import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { normalizeBuildInfo } from '../../build-info.js';
import { readDesktopConfig } from '../configuration/config.js';
import { createMemoryShell } from '../shell/memory.js';
import { beginState, state } from '../state.js';
import { createTelemetryClient } from './client.js';
import { initializeDesktopTelemetry, telemetryEntryKind, telemetryHooks } from './startup.js';

async function useState(): Promise<string> {
  const folder = await mkdtemp(path.join(tmpdir(), 'corvane-telemetry-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  beginState(createMemoryShell({ folder, platform: 'darwin' }));
  return state.shell.path('userData');
}

test.each([
  [['--repo', '.'], 'manual'],
  [['tessen://open?repo=x'], 'deep_link'],
  [['corvane://open', '--pallisk-install-confirm=C:\\x'], 'windows_bootstrap'],
])('a start with %j counts as %s', (args, kind) => {
  expect(telemetryEntryKind(args)).toBe(kind);
});

test('a build from the sources settles the consent with no, and counts nothing', async () => {
  const userDataDir = await useState();
  await initializeDesktopTelemetry();
  expect(await readDesktopConfig({ userDataDir })).toMatchObject({ usageAnalyticsEnabled: false });
  expect(telemetryHooks()).toEqual({});
});

test('what the page reports counts all together or not at all', async () => {
  const userDataDir = await useState();
  const client = createTelemetryClient({
    enabled: true,
    userDataDir,
    buildInfo: normalizeBuildInfo({ version: '3.0.1', buildId: 'b1', distribution: 'official' }),
    platform: 'darwin',
    arch: 'arm64',
  });
  onTestFinished(() => client.shutdown());
  expect(await client.initialize()).toBe(true);
  state.telemetryClient = client;
  const { recordTelemetryActions } = telemetryHooks();
  const mode = { kind: 'mode', mode: 'live' };
  const feature = { kind: 'feature', featureId: 'github.open', dimensions: { result: 'success' } };
  expect(await recordTelemetryActions?.([mode, { kind: 'feature', featureId: 'x' }])).toBe(0);
  expect(state.telemetryMode).toBe('preview');
  expect(await recordTelemetryActions?.([mode, feature])).toBe(2);
  expect(state.telemetryMode).toBe('live');
  expect(JSON.stringify(client.snapshot())).toContain('github.open');
  // One that could not write has switched itself off.
  state.telemetryClient = createTelemetryClient();
  expect(await recordTelemetryActions?.([mode, feature])).toBe(0);
});
