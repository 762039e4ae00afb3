import { compareAppVersions } from '../../versions.js';

/** The preferences that remember an update for the next start. Only the first is still written. */
export interface UpdatePreferences {
  readonly updateAvailableVersion?: string;
  readonly updateRequestedVersion?: string;
  readonly skippedUpdateVersion?: string;
  readonly promptedUpdateVersion?: string;
}

export interface RememberedVersions {
  readonly newest: () => string;
  readonly remember: (version: string) => Promise<void>;
  readonly forget: () => Promise<void>;
}

export function createRememberedVersions({
  getUpdatePreferences,
  saveUpdatePreferences,
}: {
  readonly getUpdatePreferences: () => UpdatePreferences;
  readonly saveUpdatePreferences: (patch: UpdatePreferences) => Promise<unknown>;
}): RememberedVersions {
  /** An update that could not be remembered is shown and installed all the same. */
  const save = async (patch: UpdatePreferences) => {
    await saveUpdatePreferences(patch).catch(() => undefined);
  };
  return {
    newest() {
      const { updateAvailableVersion: found = '', updateRequestedVersion: requested = '' } =
        getUpdatePreferences();
      return (compareAppVersions(requested, found) > 0 ? requested : found).trim();
    },
    async remember(version) {
      const stored = getUpdatePreferences();
      const found = stored.updateAvailableVersion;
      if (!found || compareAppVersions(version, found) !== 0) {
        await save({ updateAvailableVersion: version });
      }
      if (stored.promptedUpdateVersion || stored.skippedUpdateVersion) {
        await save({ promptedUpdateVersion: '', skippedUpdateVersion: '' });
      }
    },
    async forget() {
      const nothing = {
        updateAvailableVersion: '',
        updateRequestedVersion: '',
        skippedUpdateVersion: '',
        promptedUpdateVersion: '',
      };
      const stored = getUpdatePreferences();
      const isAnyStored =
        stored.updateAvailableVersion ||
        stored.updateRequestedVersion ||
        stored.skippedUpdateVersion ||
        stored.promptedUpdateVersion;
      if (isAnyStored) await save(nothing);
    },
  };
}
