import { isRecord, trimmedText } from '../../../../public/json-value.js';
import { type LaunchUpdate, PREPARATION_FAILURE } from '../pending-update.js';
import type { RememberedVersions } from '../remembered-versions.js';
import type { UpdateManifest } from '../types.js';
import { officialUpdates, type UpdateWay } from '../update-way.js';

export interface WindowsPackageOptions {
  readonly prepareWindowsUpdate: (manifest: UpdateManifest) => Promise<LaunchUpdate>;
}

/** A package is unpacked, and installs itself once the app has quit. */
export function windowsPackageWay(
  versions: RememberedVersions,
  { prepareWindowsUpdate }: WindowsPackageOptions,
): UpdateWay {
  return {
    ...officialUpdates(versions),
    hasPackage: ({ files }) =>
      isRecord(files) && isRecord(files.zip) && trimmedText(files.zip.url) !== '',
    fetch: ({ manifest = {} }) => prepareWindowsUpdate(manifest),
    failure: PREPARATION_FAILURE,
  };
}
