import { isRecord } from '../../../public/json-value.js';
import { releaseTrackForBuildInfo } from '../../build-info.js';
import { HOSTED_SERVICE_URL } from '../../product-identity.js';
import type { BuildInfo, ReleaseTrack } from '../../types/build-info.js';
import { appVersionCore } from '../../versions.js';
import { errorText } from '../texts/error-text.js';

export const DEFAULT_UPDATE_CHANNEL = 'stable';
export const INTERNAL_UPDATE_CHANNEL = 'internal-stable';
export const DEFAULT_UPDATE_BASE_URL = `${HOSTED_SERVICE_URL}/updates`;
/** While the request is open every other check answers "busy". */
const MANIFEST_TIME_LIMIT_MS = 30_000;

/** Where the newest release for a build is published. */
export interface UpdateFeedAddress {
  readonly baseUrl?: string;
  readonly channel: string;
  readonly platformKey: string;
}

export function appUpdatePlatformKey({
  platform = process.platform,
  arch = process.arch,
}: { readonly platform?: string; readonly arch?: string } = {}): string {
  return platform === 'darwin' ? 'darwin-universal' : `${platform}-${arch}`;
}

/** Empty for a build that is on no track. */
export function updateChannelForReleaseTrack(track: ReleaseTrack): string {
  switch (track) {
    case 'public':
      return DEFAULT_UPDATE_CHANNEL;
    case 'internal':
      return INTERNAL_UPDATE_CHANNEL;
    case 'source':
      return '';
  }
}

export function updateChannelForBuildInfo(buildInfo: BuildInfo): string {
  return updateChannelForReleaseTrack(releaseTrackForBuildInfo(buildInfo));
}

/** What is fetched here will run as this app, so nobody on the way may change it. */
function isTrustworthy(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, hostname } = new URL(address);
  const isOnThisMachine = ['localhost', '127.0.0.1', '[::1]'].includes(hostname);
  return protocol === 'https:' || (protocol === 'http:' && isOnThisMachine);
}

function feedUrl(baseUrl: string, ...segments: readonly string[]): string {
  const base = (baseUrl || DEFAULT_UPDATE_BASE_URL).replace(/\/+$/, '');
  if (!isTrustworthy(base)) throw new Error('The update feed must use HTTPS.');
  return [base, ...segments.map(encodeURIComponent)].join('/');
}

export function updateManifestUrl({
  baseUrl = '',
  channel = DEFAULT_UPDATE_CHANNEL,
  platformKey = appUpdatePlatformKey(),
}: Partial<UpdateFeedAddress> = {}): string {
  return feedUrl(baseUrl, channel, platformKey, 'latest.json');
}

/** The address that the platform's own updater asks on macOS. */
export function macAutoUpdaterFeedUrl({
  baseUrl = '',
  channel = DEFAULT_UPDATE_CHANNEL,
  platformKey = appUpdatePlatformKey({ platform: 'darwin' }),
  currentVersion,
}: Partial<UpdateFeedAddress> & { readonly currentVersion: string }): string {
  return feedUrl(baseUrl, channel, platformKey, 'releases', appVersionCore(currentVersion));
}

type ManifestIdentityError = 'invalid' | 'releaseTrack' | 'channel' | 'platform';

/** The first thing by which a manifest is not the one that was asked for. */
export function updateManifestIdentityError(
  manifest: unknown,
  expected: {
    readonly releaseTrack: string;
    readonly channel: string;
    readonly platformKey: string;
  },
): ManifestIdentityError | null {
  if (!isRecord(manifest)) return 'invalid';
  if (manifest.releaseTrack !== expected.releaseTrack) return 'releaseTrack';
  if (manifest.channel !== expected.channel) return 'channel';
  return manifest.platform === expected.platformKey ? null : 'platform';
}

/** Whatever the feed holds there; nothing of it is checked yet. */
export async function fetchUpdateManifest({
  fetchFn = fetch,
  ...address
}: UpdateFeedAddress & { readonly fetchFn?: typeof fetch }): Promise<unknown> {
  const signal = AbortSignal.timeout(MANIFEST_TIME_LIMIT_MS);
  const response = await fetchFn(updateManifestUrl(address), { signal });
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  const text = await response.text();
  try {
    return JSON.parse(text);
  } catch (error) {
    throw new Error(`Could not parse latest.json: ${errorText(error)}`, { cause: error });
  }
}
