import path from 'node:path';
import { isRecord, trimmedText } from '../../../public/json-value.js';
import { isOfficialDistribution } from '../../build-info.js';
import type { Environment } from '../../environment.js';
import { readJson } from '../../server/read-json.js';
import type { BuildInfo } from '../../types/build-info.js';
import { validSemanticVersion } from '../../versions.js';
import { ARCHITECTURES, PLATFORMS, TELEMETRY_SCHEMA_VERSION } from './events.js';
import { STATE_FILE } from './store-files.js';
import { isOneOf, strictTelemetryText } from './values.js';

const CI_VARIABLES = [
  'CI',
  'GITHUB_ACTIONS',
  'GITLAB_CI',
  'BUILDKITE',
  'CIRCLECI',
  'TRAVIS',
  'TF_BUILD',
  'JENKINS_URL',
  'TEAMCITY_VERSION',
  'CODEBUILD_BUILD_ID',
];

type UsageAnalyticsSource = 'persisted' | 'legacy_telemetry_state' | 'build_default';

export interface UsageAnalyticsSetting<Config> {
  readonly enabled: boolean;
  readonly source: UsageAnalyticsSource;
  readonly config: Config;
}

function isDateText(value: unknown): boolean {
  const text = trimmedText(value);
  return text !== '' && text === value && !Number.isNaN(Date.parse(text));
}

/** Whether an earlier installation counted its use here, which nobody had to allow again then. */
export async function legacyTelemetryStateShowsEnabled(userDataDir: string): Promise<boolean> {
  const state = await readJson(path.join(userDataDir, STATE_FILE));
  return (
    isRecord(state) &&
    state.schemaVersion === TELEMETRY_SCHEMA_VERSION &&
    /^[\da-f]{8}(?:-[\da-f]{4}){2}-[89ab][\da-f]{3}-[\da-f]{12}$/i.test(
      trimmedText(state.installId),
    ) &&
    isDateText(state.createdAt) &&
    isDateText(state.observedAt) &&
    validSemanticVersion(trimmedText(state.lastSeenVersion)) &&
    /^[\da-f]{32,256}$/i.test(trimmedText(state.repoSecret)) &&
    isRecord(state.days) &&
    isRecord(state.repositoryLastUsed)
  );
}

/** Settled once, at the first start that finds no answer; what is stored holds from then on. */
export async function initializeUsageAnalyticsSetting<
  Config extends { readonly usageAnalyticsEnabled?: boolean | null },
>({
  userDataDir,
  buildInfo,
  currentConfig,
  saveEnabled,
}: {
  readonly userDataDir: string;
  readonly buildInfo: BuildInfo;
  readonly currentConfig: Config;
  readonly saveEnabled: (enabled: boolean) => Promise<Config>;
}): Promise<UsageAnalyticsSetting<Config>> {
  const stored = currentConfig.usageAnalyticsEnabled;
  if (typeof stored === 'boolean') {
    return { enabled: stored, source: 'persisted', config: currentConfig };
  }
  const wasEnabled = await legacyTelemetryStateShowsEnabled(userDataDir);
  const enabled = wasEnabled || buildInfo.usageAnalyticsDefault;
  return {
    enabled,
    source: wasEnabled ? 'legacy_telemetry_state' : 'build_default',
    config: await saveEnabled(enabled),
  };
}

function isCiEnvironment(environment: Environment): boolean {
  const off = ['', '0', 'false', 'no', 'off'];
  return CI_VARIABLES.some((name) => !off.includes((environment[name] ?? '').trim().toLowerCase()));
}

/** Only installed official builds count, and only with the user's consent. */
export function isTelemetryEnabled({
  isPackaged,
  buildInfo,
  usageAnalyticsEnabled = false,
  platform = process.platform,
  arch = process.arch,
  environment = process.env,
}: {
  readonly isPackaged: boolean;
  readonly buildInfo: BuildInfo;
  readonly usageAnalyticsEnabled?: boolean;
  readonly platform?: string;
  readonly arch?: string;
  readonly environment?: Environment;
}): boolean {
  return (
    isPackaged &&
    usageAnalyticsEnabled &&
    isOfficialDistribution(buildInfo) &&
    validSemanticVersion(buildInfo.version) &&
    strictTelemetryText(buildInfo.buildId, 1, 120) !== '' &&
    buildInfo.buildId !== 'dev' &&
    isOneOf(PLATFORMS, platform) &&
    isOneOf(ARCHITECTURES, arch) &&
    !isCiEnvironment(environment)
  );
}
