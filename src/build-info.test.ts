import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { normalizeBuildInfo, readBuildInfo } from './build-info.js';
import { aboutPanelCopyright, buildDistributionLabel, releaseDateLabel } from './build-labels.js';
import { corvaneEnvironmentFlag, corvaneEnvironmentValue } from './environment.js';
import { isCorvaneProtocol } from './product-identity.js';

const now = () => new Date('2026-08-15T10:00:00Z');
let rootDir: string;
beforeEach(() => {
  rootDir = mkdtempSync(path.join(os.tmpdir(), 'corvane-build-'));
  write('package.json', { version: '3.0.1' });
});
afterEach(() => rmSync(rootDir, { recursive: true }));

function write(name: string, content: unknown): void {
  writeFileSync(path.join(rootDir, name), JSON.stringify(content));
}

test('without a build file the manifest, the clock and the defaults answer', () => {
  expect(readBuildInfo({ rootDir, env: {}, now })).toEqual({
    version: '3.0.1',
    commit: 'dev',
    builtAt: '2026-08-15T10:00:00.000Z',
    buildId: 'dev',
    dev: false,
    distribution: 'source',
    releaseTrack: 'source',
    usageAnalyticsDefault: false,
  });
});

test('the environment fills gaps, but never decides beside a build file', () => {
  const env = {
    CORVANE_COMMIT: 'abc',
    CORVANE_DISTRIBUTION: 'official',
    TESSEN_RELEASE_TRACK: 'internal',
    CORVANE_USAGE_ANALYTICS_DEFAULT: 'yes',
  };
  expect(readBuildInfo({ rootDir, env, now })).toMatchObject({
    commit: 'abc',
    releaseTrack: 'internal',
    usageAnalyticsDefault: true,
  });
  writeFileSync(path.join(rootDir, 'tessen-build-info.json'), 'not JSON');
  expect(readBuildInfo({ rootDir, env, now })).toMatchObject({
    commit: 'abc',
    distribution: 'source',
    releaseTrack: 'source',
    usageAnalyticsDefault: false,
  });
  write('corvane-build-info.json', { distribution: 'official', dev: 'no' });
  expect(readBuildInfo({ rootDir, env: { ...env, CORVANE_DEV: '1' }, now })).toMatchObject({
    dev: false,
    distribution: 'official',
    releaseTrack: 'public',
  });
});

test.each([
  [{ distribution: 'official', releaseTrack: ' Internal ' }, 'Official internal build'],
  [{ distribution: 'official', releaseTrack: '' }, 'Official build (no update track)'],
  [{ distribution: 'official' }, 'Official public build'],
  [{ distribution: 'beta' }, 'Community build'],
  [{ distribution: 'official', dev: true }, 'Development build'],
])('%j is labelled "%s"', (info, label) => {
  expect(buildDistributionLabel(normalizeBuildInfo(info))).toBe(label);
});

test('the about panel names the UTC date, and the commit of a development build', () => {
  const build = normalizeBuildInfo({
    builtAt: '2026-08-15T23:30:00-02:00',
    commit: 'abc',
    dev: true,
  });
  expect(aboutPanelCopyright(build)).toBe('Released 2026-08-16\nCommit abc');
  expect(releaseDateLabel(build, { language: 'zh_CN' })).toBe('发布于 2026-08-16');
  expect(releaseDateLabel({ ...build, builtAt: 'yesterday' })).toBe('');
});

test('the first defined variable wins, also when it is empty', () => {
  const env = { CORVANE_VERSION: '', PALLISK_VERSION: '2.0.0', TESSEN_DEV: ' Yes ' };
  expect(corvaneEnvironmentValue(env, 'VERSION')).toBe('');
  expect(corvaneEnvironmentFlag(env, 'DEV')).toBe(true);
  expect(corvaneEnvironmentFlag({ CORVANE_DEV: 'on' }, 'DEV')).toBe(false);
});

test('links of the earlier names are the product’s own', () => {
  expect(['Tessen:', 'pallisk', 'corvane://', ''].map(isCorvaneProtocol)).toEqual([
    true,
    true,
    false,
    false,
  ]);
});
