import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { normalizeBuildInfo } from '../../build-info.js';
import { initializeUsageAnalyticsSetting, isTelemetryEnabled } from './consent.js';

const buildInfo = normalizeBuildInfo({
  version: '2.0.0',
  buildId: 'build.7',
  distribution: 'official',
});
const earlierState = {
  schemaVersion: 1,
  installId: '8c1f1c1e-6f5e-4e0a-9d7b-0123456789ab',
  createdAt: '2025-01-01T00:00:00.000Z',
  observedAt: '2025-01-01T00:00:00.000Z',
  lastSeenVersion: '1.9.0',
  repoSecret: '0'.repeat(32),
  days: {},
  repositoryLastUsed: {},
};

test.each([
  [{ usageAnalyticsEnabled: false }, earlierState, false, 'persisted'],
  [{}, earlierState, true, 'legacy_telemetry_state'],
  [{}, { ...earlierState, repoSecret: '0'.repeat(31) }, false, 'build_default'],
  [{}, { ...earlierState, days: [] }, false, 'build_default'],
  [{}, null, false, 'build_default'],
])('with %j and the earlier state %j the answer is %s', async (config, state, enabled, source) => {
  const userDataDir = await mkdtemp(path.join(tmpdir(), 'corvane-consent-'));
  onTestFinished(() => rm(userDataDir, { recursive: true }));
  await writeFile(path.join(userDataDir, 'telemetry-state.json'), JSON.stringify(state));
  const setting = await initializeUsageAnalyticsSetting({
    userDataDir,
    buildInfo,
    currentConfig: config,
    saveEnabled: async (usageAnalyticsEnabled) => ({ usageAnalyticsEnabled }),
  });
  expect(setting).toEqual({ enabled, source, config: { usageAnalyticsEnabled: enabled } });
});

test.each<[object, boolean]>([
  [{}, true],
  [{ environment: { CI: 'off' } }, true],
  [{ environment: { CI: 'true' } }, false],
  [{ isPackaged: false }, false],
  [{ usageAnalyticsEnabled: false }, false],
  [{ buildInfo: { ...buildInfo, dev: true } }, false],
  [{ buildInfo: { ...buildInfo, distribution: 'source' } }, false],
  [{ buildInfo: { ...buildInfo, buildId: 'dev' } }, false],
  [{ platform: 'linux' }, false],
  [{ arch: 'ia32' }, false],
])('an installed official build with %j counts or not', (difference, counts) => {
  const options = {
    isPackaged: true,
    buildInfo,
    usageAnalyticsEnabled: true,
    platform: 'darwin',
    arch: 'arm64',
    environment: {},
  };
  expect(isTelemetryEnabled({ ...options, ...difference })).toBe(counts);
});
