import type { FetchFailure, LaunchUpdate, PendingUpdate } from './pending-update.js';
import type { RememberedVersions } from './remembered-versions.js';
import type { UpdateManifest } from './types.js';

/** How one kind of build comes to its next version. */
export interface UpdateWay {
  readonly beforeCheck: () => Promise<void>;
  /** Which build a release is, where that is kept; null when the release does not tell. */
  readonly identify: (manifest: UpdateManifest) => Pick<PendingUpdate, 'handoff'> | null;
  readonly hasPackage: (manifest: UpdateManifest) => boolean;
  /** For the next start. */
  readonly remember: (version: string) => Promise<void>;
  /** What an earlier run found; an empty version for nothing. */
  readonly remembered: () => Pick<PendingUpdate, 'version' | 'handoff'>;
  /** Before an update is fetched; `isRepeated` when the user asks for it once more. */
  readonly keepChoice: (update: PendingUpdate, isRepeated: boolean) => Promise<void>;
  /** Answers how it is installed, or null when its end will be told later. */
  readonly fetch: (update: PendingUpdate) => Promise<LaunchUpdate | null>;
  readonly failure: FetchFailure;
}

const nothing = () => Promise.resolve();

/** What all but the last two members are for an official build. */
export function officialUpdates({
  newest,
  remember,
}: RememberedVersions): Omit<UpdateWay, 'fetch' | 'failure'> {
  return {
    beforeCheck: nothing,
    identify: () => ({}),
    hasPackage: () => true,
    remember,
    remembered: () => ({ version: newest() }),
    keepChoice: nothing,
  };
}
