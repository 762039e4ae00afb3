import { describe, expect, test } from 'vitest';
import type { BuildInfo } from '../../types/build-info.js';
import {
  desktopUpdatesEnabled,
  developmentHandoffReceiptForManifest,
  developmentHandoffReceiptMatchesBuild,
  developmentHandoffTarget,
  normalizeDevelopmentHandoffReceipt,
  sameDevelopmentHandoffReceipt,
} from './development-handoff.js';

const BUILD: BuildInfo = {
  version: '3.1.0',
  commit: 'ABCDEF0',
  builtAt: '2026-03-01T00:00:00.000Z',
  buildId: 'build-7',
  dev: true,
  distribution: 'source',
  releaseTrack: 'source',
  usageAnalyticsDefault: false,
};

const RECEIPT = {
  kind: 'dev-to-internal',
  version: '3.1.0',
  buildId: 'build-7',
  commit: 'ABCDEF0',
  releaseTrack: 'internal',
  channel: 'internal-stable',
  platform: 'darwin-universal',
};

describe('a build', () => {
  test.each([
    ['a packaged development build', {}, true, true],
    ['one that runs from its sources', {}, false, false],
    ['one with another track', { releaseTrack: 'public' }, true, false],
    ['an official development build', { distribution: 'official' }, true, false],
  ] as const)('is handed over, as a Mac: %s', (_name, change, isPackaged, isHandedOver) => {
    const build = { buildInfo: { ...BUILD, ...change }, isPackaged, platform: 'darwin' };
    expect(developmentHandoffTarget(build) !== null).toBe(isHandedOver);
    expect(desktopUpdatesEnabled(build)).toBe(isHandedOver);
    expect(developmentHandoffTarget({ ...build, platform: 'win32' })).toBeNull();
  });

  test('that is official has updates, and no other to go to', () => {
    const buildInfo: BuildInfo = { ...BUILD, dev: false, distribution: 'official' };
    expect(developmentHandoffTarget({ buildInfo, isPackaged: true })).toBeNull();
    expect(desktopUpdatesEnabled({ buildInfo })).toBe(true);
  });
});

describe('a receipt', () => {
  test('is tidied, and keeps its fields in order', () => {
    const padded = Object.entries(RECEIPT).map(([key, value]) => [key, `  ${value}\n`]);
    const stored = { extra: 1, ...Object.fromEntries(padded.reverse()) };
    const receipt = normalizeDevelopmentHandoffReceipt(stored);
    expect(JSON.stringify(receipt)).toBe(JSON.stringify(RECEIPT));
    expect(sameDevelopmentHandoffReceipt(stored, RECEIPT)).toBe(true);
  });

  test.each([
    [{ version: '3.1.0-beta.2+exp.7' }, true],
    [{ version: '3.1' }, false],
    [{ version: 'v3.1.0' }, false],
    [{ buildId: 'b'.repeat(256) }, true],
    [{ buildId: 'b'.repeat(257) }, false],
    [{ buildId: 'a/b' }, false],
    [{ buildId: '' }, false],
    [{ commit: 'abcdef' }, false],
    [{ commit: 'a'.repeat(64) }, true],
    [{ commit: 'a'.repeat(65) }, false],
    [{ channel: 'Internal-Stable' }, false],
    [{ platform: 7 }, false],
  ])('with %j is valid: %s', (change, isValid) => {
    expect(normalizeDevelopmentHandoffReceipt({ ...RECEIPT, ...change }) !== null).toBe(isValid);
  });

  test('is another one when the case of its commit differs', () => {
    expect(sameDevelopmentHandoffReceipt(RECEIPT, { ...RECEIPT, commit: 'abcdef0' })).toBe(false);
    expect(sameDevelopmentHandoffReceipt(null, null)).toBe(false);
  });

  test('comes from a manifest of the internal channel only', () => {
    const { kind: _kind, ...manifest } = RECEIPT;
    expect(developmentHandoffReceiptForManifest({ ...manifest, files: {} })).toEqual(RECEIPT);
    expect(developmentHandoffReceiptForManifest({ ...manifest, channel: 'stable' })).toBeNull();
  });

  test('names one official internal build', () => {
    const internal: BuildInfo = {
      ...BUILD,
      dev: false,
      distribution: 'official',
      releaseTrack: 'internal',
    };
    const matches = (buildInfo: BuildInfo, platform = 'darwin-universal') =>
      developmentHandoffReceiptMatchesBuild(RECEIPT, buildInfo, platform);
    expect(matches(internal)).toBe(true);
    expect(matches(internal, 'win32-x64')).toBe(false);
    expect(matches({ ...internal, releaseTrack: 'public' })).toBe(false);
    expect(matches({ ...internal, buildId: 'build-8' })).toBe(false);
  });
});
