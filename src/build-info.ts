import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { corvaneEnvironmentValue, type Environment } from './environment.js';
import { CORVANE_DEVELOPMENT_NAME, CORVANE_PRODUCT_NAME } from './product-identity.js';
import type { BuildInfo, Distribution, ReleaseTrack } from './types/build-info.js';

/** The program's folder: the one that holds `src` and `public`. */
export const APP_ROOT = fileURLToPath(new URL('..', import.meta.url));

export const BUILD_INFO_FILENAME = 'corvane-build-info.json';
export const LEGACY_BUILD_INFO_FILENAMES: readonly string[] = Object.freeze([
  'pallisk-build-info.json',
  'tessen-build-info.json',
]);
export const LEGACY_BUILD_INFO_FILENAME = 'tessen-build-info.json';

export const DEFAULT_DISTRIBUTION: Distribution = 'source';
export const DEFAULT_RELEASE_TRACK: ReleaseTrack = 'source';
export const DEFAULT_USAGE_ANALYTICS = false;

type UncheckedRecord = Readonly<Record<string, unknown>>;

function textValue(value: unknown): string | undefined {
  return typeof value === 'string' && value.trim() !== '' ? value.trim() : undefined;
}

function booleanValue(value: unknown): boolean | undefined {
  if (typeof value === 'boolean') return value;
  const text = textValue(value)?.toLowerCase() ?? '';
  if (['1', 'true', 'yes'].includes(text)) return true;
  return ['0', 'false', 'no'].includes(text) ? false : undefined;
}

function distributionValue(value: unknown): Distribution | undefined {
  const text = textValue(value)?.toLowerCase();
  return text === 'source' || text === 'official' ? text : undefined;
}

/** An official build without a track is public; one with an unknown track gets no updates. */
function releaseTrackForDistribution(
  distribution: Distribution,
  info: UncheckedRecord,
): ReleaseTrack {
  if (distribution !== 'official') return DEFAULT_RELEASE_TRACK;
  if (!Object.hasOwn(info, 'releaseTrack')) return 'public';
  const track = textValue(info['releaseTrack'])?.toLowerCase();
  return track === 'public' || track === 'internal' ? track : 'source';
}

function readJsonObject(file: string): UncheckedRecord {
  try {
    const content: unknown = JSON.parse(readFileSync(file, 'utf8'));
    return content && typeof content === 'object' && !Array.isArray(content) ? { ...content } : {};
  } catch {
    return {};
  }
}

export function normalizeBuildInfo(info: UncheckedRecord): BuildInfo {
  const distribution = distributionValue(info['distribution']) ?? DEFAULT_DISTRIBUTION;
  return {
    version: textValue(info['version']) ?? '0.0.0',
    commit: textValue(info['commit']) ?? 'dev',
    builtAt: textValue(info['builtAt']) ?? '1970-01-01T00:00:00.000Z',
    buildId: textValue(info['buildId']) ?? 'dev',
    dev: info['dev'] === true,
    distribution,
    releaseTrack: releaseTrackForDistribution(distribution, info),
    usageAnalyticsDefault: info['usageAnalyticsDefault'] === true,
  };
}

export interface BuildInfoOptions {
  readonly rootDir?: string;
  readonly env?: Environment;
  readonly now?: () => Date;
}

/** The build file fills what it can; once it exists, it alone decides distribution and consent. */
export function readBuildInfo({
  rootDir = APP_ROOT,
  env = process.env,
  now = () => new Date(),
}: BuildInfoOptions = {}): BuildInfo {
  const manifest = readJsonObject(path.join(rootDir, 'package.json'));
  const fileName = [BUILD_INFO_FILENAME, ...LEGACY_BUILD_INFO_FILENAMES].find((name) =>
    existsSync(path.join(rootDir, name)),
  );
  const file = fileName ? readJsonObject(path.join(rootDir, fileName)) : {};
  const releaseTrack = fileName
    ? file['releaseTrack']
    : corvaneEnvironmentValue(env, 'RELEASE_TRACK');

  return normalizeBuildInfo({
    version:
      textValue(file['version']) ??
      textValue(corvaneEnvironmentValue(env, 'VERSION')) ??
      manifest['version'],
    commit: textValue(file['commit']) ?? corvaneEnvironmentValue(env, 'COMMIT'),
    builtAt:
      textValue(file['builtAt']) ??
      textValue(corvaneEnvironmentValue(env, 'BUILT_AT')) ??
      now().toISOString(),
    buildId: textValue(file['buildId']) ?? corvaneEnvironmentValue(env, 'BUILD_ID'),
    dev: booleanValue(file['dev']) ?? booleanValue(corvaneEnvironmentValue(env, 'DEV')),
    distribution: fileName ? file['distribution'] : corvaneEnvironmentValue(env, 'DISTRIBUTION'),
    usageAnalyticsDefault: booleanValue(
      fileName
        ? file['usageAnalyticsDefault']
        : corvaneEnvironmentValue(env, 'USAGE_ANALYTICS_DEFAULT'),
    ),
    ...(releaseTrack === undefined ? {} : { releaseTrack }),
  });
}

export const BUILD_INFO = readBuildInfo();

export function releaseTrackForBuildInfo(buildInfo: Partial<BuildInfo>): ReleaseTrack {
  const distribution = distributionValue(buildInfo.distribution) ?? DEFAULT_DISTRIBUTION;
  return releaseTrackForDistribution(distribution, { ...buildInfo });
}

export function isOfficialDistribution(buildInfo: BuildInfo): boolean {
  return buildInfo.distribution === 'official' && !buildInfo.dev;
}

export function appDisplayName(buildInfo: BuildInfo): string {
  return buildInfo.dev ? CORVANE_DEVELOPMENT_NAME : CORVANE_PRODUCT_NAME;
}
