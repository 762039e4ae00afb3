import { isRecord } from '../../../public/json-value.js';
import { isAppVersionNewer, validSemanticVersion } from '../../versions.js';
import type { DesktopMessageKey } from '../texts/desktop-messages.js';
import { updateManifestIdentityError } from './feed.js';
import type { PendingUpdate } from './pending-update.js';
import type { UpdateSettings } from './update-settings.js';
import type { UpdateWay } from './update-way.js';

const IDENTITY_MESSAGES = {
  invalid: 'updates.manifestInvalid',
  releaseTrack: 'updates.manifestTrackMismatch',
  channel: 'updates.manifestChannelMismatch',
  platform: 'updates.manifestPlatformMismatch',
} as const;

/** All of an update that its release tells. */
export type ReleasedUpdate = Pick<PendingUpdate, 'version' | 'manifest' | 'handoff'>;

/** What the newest release is to the running build. */
type Release =
  | { readonly kind: 'unusable'; readonly reason: DesktopMessageKey; readonly version?: string }
  | { readonly kind: 'current'; readonly version: string }
  | { readonly kind: 'newer'; readonly update: ReleasedUpdate };

export function readRelease(
  manifest: unknown,
  runningVersion: string,
  way: UpdateWay,
  { releaseTrack, feed }: Pick<UpdateSettings, 'releaseTrack' | 'feed'>,
): Release {
  const identityError = updateManifestIdentityError(manifest, { releaseTrack, ...feed });
  if (identityError) return { kind: 'unusable', reason: IDENTITY_MESSAGES[identityError] };
  if (!isRecord(manifest) || !validSemanticVersion(manifest.version)) {
    return { kind: 'unusable', reason: 'updates.manifestVersionInvalid' };
  }
  const identity = way.identify(manifest);
  if (!identity) return { kind: 'unusable', reason: 'updates.manifestInvalid' };
  const { version } = manifest;
  if (!isAppVersionNewer(version, runningVersion)) return { kind: 'current', version };
  return way.hasPackage(manifest)
    ? { kind: 'newer', update: { version, manifest, ...identity } }
    : { kind: 'unusable', reason: 'updates.packageUrlMissing', version };
}
