import { type PrivateIndex, runOnIndex } from '../git-index.js';
import { hideFiles } from '../hidden-files.js';

/** Build tools fill folders with more; Git compares each file with each line and would take seconds. */
const MOST_FILES_OF_FOLDER = 1000;

/** What Git ignores; a folder that is ignored as a whole ends with "/". */
export async function listIgnoredFiles(index: PrivateIndex): Promise<readonly string[]> {
  const options = ['--others', '--ignored', '--exclude-standard', '--directory', '-z'];
  const entries = (await runOnIndex(index, ['ls-files', ...options])).split('\0').filter(Boolean);
  // One that only holds ignored files is listed, too, right before them.
  return entries.filter(
    (entry, place) => !entry.endsWith('/') || !entries[place + 1]?.startsWith(entry),
  );
}

/**
 * Keeps hidden in this repository what other ignore rules would now show: the next sync of
 * everything would publish it, and nobody here chose that.
 */
export async function keepIgnored(index: PrivateIndex, ignored: readonly string[]): Promise<void> {
  if (ignored.length === 0) return;
  const untracked = ['ls-files', '--others', '--exclude-standard', '-z'];
  const visible = new Set((await runOnIndex(index, untracked)).split('\0'));
  const shown = ignored.flatMap((entry) => {
    if (!entry.endsWith('/')) return visible.has(entry) ? [entry] : [];
    // Not the folder: people may write documents there.
    const files = [...visible].filter((file) => file.startsWith(entry));
    return files.length > MOST_FILES_OF_FOLDER ? [entry] : files;
  });
  await hideFiles(index.repoRoot, shown);
}
