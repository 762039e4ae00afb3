import type { ViewMode } from '../src/types/preferences.js';
import { isRecord } from './json-value.js';

export const MODE_STORAGE_KEY = 'tessen-mode';

interface PreferenceSources {
  /** The desktop preferences; where they hold the choice, it wins over the storage. */
  readonly preferences?: unknown;
  readonly storage?: Pick<Storage, 'getItem'>;
}

interface PagePreference<T> {
  readonly read: (sources?: PreferenceSources) => T;
  readonly write: (value: unknown, target?: { storage?: Pick<Storage, 'setItem'> }) => T;
}

/** A choice that the page stores itself, or only remembers where storage is closed to it. */
export function pagePreference<T extends string>(
  member: string,
  storageKey: string,
  normalize: (value: unknown) => T,
): PagePreference<T> {
  return {
    read: ({ preferences, storage } = {}) => {
      if (isRecord(preferences) && Object.hasOwn(preferences, member)) {
        return normalize(preferences[member]);
      }
      try {
        return normalize((storage ?? localStorage).getItem(storageKey));
      } catch {
        return normalize(null);
      }
    },
    write: (value, { storage } = {}) => {
      const choice = normalize(value);
      try {
        (storage ?? localStorage).setItem(storageKey, choice);
      } catch {
        // Private windows may refuse; the choice then holds until the page closes.
      }
      return choice;
    },
  };
}

export function modeFromStorageValue(value: unknown): ViewMode {
  return value === 'source' || value === 'live' ? value : 'preview';
}

export const { read: readModePreference, write: writeModePreference } = pagePreference(
  'mode',
  MODE_STORAGE_KEY,
  modeFromStorageValue,
);
