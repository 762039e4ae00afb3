import { isRecord, trimmedText } from '../../../public/json-value.js';
import { isOfficialDistribution, releaseTrackForBuildInfo } from '../../build-info.js';
import type { BuildInfo } from '../../types/build-info.js';
import { isAppVersionNewer } from '../../versions.js';
import type { UpdateManifest } from './types.js';

export const DEVELOPMENT_HANDOFF_KIND = 'dev-to-internal';
export const DEVELOPMENT_HANDOFF_RELEASE_TRACK = 'internal';
export const DEVELOPMENT_HANDOFF_CHANNEL = 'internal-stable';
export const DEVELOPMENT_HANDOFF_PLATFORM = 'darwin-universal';

/** The releases that a packaged development build on macOS hands itself over to. */
export interface DevelopmentHandoffTarget {
  readonly kind: typeof DEVELOPMENT_HANDOFF_KIND;
  readonly releaseTrack: typeof DEVELOPMENT_HANDOFF_RELEASE_TRACK;
  readonly channel: typeof DEVELOPMENT_HANDOFF_CHANNEL;
  readonly platform: typeof DEVELOPMENT_HANDOFF_PLATFORM;
}

/** The one build of them that was chosen. */
export interface DevelopmentHandoffReceipt extends DevelopmentHandoffTarget {
  readonly version: string;
  readonly buildId: string;
  readonly commit: string;
}

interface RunningBuild {
  readonly buildInfo: BuildInfo;
  readonly isPackaged?: boolean;
  readonly platform?: string;
}

const TARGET: DevelopmentHandoffTarget = {
  kind: DEVELOPMENT_HANDOFF_KIND,
  releaseTrack: DEVELOPMENT_HANDOFF_RELEASE_TRACK,
  channel: DEVELOPMENT_HANDOFF_CHANNEL,
  platform: DEVELOPMENT_HANDOFF_PLATFORM,
};

const MAX_IDENTITY_LENGTH = 256;
const VERSION = /^\d+\.\d+\.\d+(?:-[0-9A-Za-z.-]+)?(?:\+[0-9A-Za-z.-]+)?$/;
const BUILD_ID = /^[0-9A-Za-z._-]+$/;
const COMMIT = /^[0-9a-f]{7,64}$/i;

function identityText(value: unknown): string {
  const text = trimmedText(value);
  return text.length <= MAX_IDENTITY_LENGTH ? text : '';
}

export function developmentHandoffTarget({
  buildInfo: { dev, distribution, releaseTrack },
  isPackaged = false,
  platform = process.platform,
}: RunningBuild): DevelopmentHandoffTarget | null {
  const isSourceBuild = dev && distribution === 'source' && releaseTrack === 'source';
  return isPackaged && platform === 'darwin' && isSourceBuild ? { ...TARGET } : null;
}

/** Whether the app offers updates at all. */
export function desktopUpdatesEnabled(build: RunningBuild): boolean {
  return isOfficialDistribution(build.buildInfo) || developmentHandoffTarget(build) !== null;
}

export function developmentHandoffVersionAvailable(
  currentVersion: string,
  targetVersion: string,
): boolean {
  return isAppVersionNewer(targetVersion, currentVersion);
}

export function normalizeDevelopmentHandoffReceipt(
  value: unknown,
): DevelopmentHandoffReceipt | null {
  if (!isRecord(value)) return null;
  const version = identityText(value['version']);
  const buildId = identityText(value['buildId']);
  const commit = identityText(value['commit']);
  const isOfTarget =
    identityText(value['kind']) === TARGET.kind &&
    identityText(value['releaseTrack']) === TARGET.releaseTrack &&
    identityText(value['channel']) === TARGET.channel &&
    identityText(value['platform']) === TARGET.platform;
  if (!isOfTarget || !VERSION.test(version) || !BUILD_ID.test(buildId) || !COMMIT.test(commit)) {
    return null;
  }
  const { kind, ...target } = TARGET;
  return { kind, version, buildId, commit, ...target };
}

export function developmentHandoffReceiptForManifest(
  manifest: UpdateManifest,
): DevelopmentHandoffReceipt | null {
  return normalizeDevelopmentHandoffReceipt({ ...manifest, kind: DEVELOPMENT_HANDOFF_KIND });
}

/** Commits that differ only in case are different. */
export function sameDevelopmentHandoffReceipt(left: unknown, right: unknown): boolean {
  const a = normalizeDevelopmentHandoffReceipt(left);
  const b = normalizeDevelopmentHandoffReceipt(right);
  return a !== null && b !== null && isSameBuild(a, b);
}

type BuildIdentity = Pick<DevelopmentHandoffReceipt, 'version' | 'buildId' | 'commit'>;

function isSameBuild(left: BuildIdentity, right: BuildIdentity): boolean {
  return (
    left.version === right.version && left.buildId === right.buildId && left.commit === right.commit
  );
}

export function developmentHandoffReceiptMatchesBuild(
  receipt: unknown,
  buildInfo: BuildInfo,
  platformKey: string,
): boolean {
  const chosen = normalizeDevelopmentHandoffReceipt(receipt);
  const build = {
    version: identityText(buildInfo.version),
    buildId: identityText(buildInfo.buildId),
    commit: identityText(buildInfo.commit),
  };
  return (
    chosen !== null &&
    isOfficialDistribution(buildInfo) &&
    releaseTrackForBuildInfo(buildInfo) === DEVELOPMENT_HANDOFF_RELEASE_TRACK &&
    platformKey === chosen.platform &&
    isSameBuild(chosen, build)
  );
}
