import { lstatSync, readdirSync, type Stats } from 'node:fs';
import path from 'node:path';
import { isMissingEntry, isUnavailableEntry } from './paths.js';

type EntryType = Pick<Stats, 'isFile' | 'isSymbolicLink'>;

/**
 * An entry's own status, or null when it is gone, also because a folder on its way became a file.
 * Thousands of these calls take milliseconds; the same calls in the background take seconds.
 */
export function entryStatus(absolutePath: string): Stats | null {
  try {
    return lstatSync(absolutePath);
  } catch (error) {
    if (isMissingEntry(error)) return null;
    throw error;
  }
}

/** The same for lists that show what they can: null also where nobody may look. */
export function visibleStatus(absolutePath: string): Stats | null {
  try {
    return entryStatus(absolutePath);
  } catch (error) {
    if (isUnavailableEntry(error)) return null;
    throw error;
  }
}

/** The same for all names of an entry; null without one. */
export function entryIdentity(absolutePath: string): string | null {
  // Windows numbers its files with more digits than a plain number holds.
  const status = lstatSync(absolutePath, { bigint: true, throwIfNoEntry: false });
  return status ? `${status.dev}:${status.ino}` : null;
}

/** Whether two names are of one entry, as where letter case is ignored. */
export function isSameEntry(one: string, other: string): boolean {
  const identity = entryIdentity(one);
  return identity !== null && identity === entryIdentity(other);
}

/** What a folder holds; nothing when it cannot be listed. */
function folderEntries(folder: string): ReadonlyMap<string, EntryType> {
  try {
    return new Map(
      readdirSync(folder, { withFileTypes: true }).map((entry) => [entry.name, entry]),
    );
  } catch {
    return new Map();
  }
}

/** Tells what stands at a path, if anything does, by reading each folder once instead of each file. */
export function createTypeReader(root: string): (relativePath: string) => EntryType | null {
  const folders = new Map<string, ReadonlyMap<string, EntryType>>();
  return (relativePath) => {
    const folder = path.posix.dirname(relativePath);
    const entries = folders.get(folder) ?? folderEntries(path.join(root, folder));
    folders.set(folder, entries);
    // Where letter case is ignored, the folder may list the file under another name than Git.
    return (
      entries.get(path.posix.basename(relativePath)) ?? visibleStatus(path.join(root, relativePath))
    );
  };
}
