import { readdir } from 'node:fs/promises';
import path from 'node:path';
import { EXTERNAL_COMMAND_STATES, externalCommandState } from '../external-command.js';
import { createTypeReader, visibleStatus } from './entry-types.js';
import { fileRecord, needsTimes, type RepositoryFileRecord } from './file-record.js';
import { trackedFiles, untrackedFiles } from './git-files.js';
import { ifAvailable } from './paths.js';

/** Tracked files and those that Git would add; every file where there is no work tree. */
export async function listRepositoryFiles(repoRoot: string): Promise<RepositoryFileRecord[]> {
  try {
    return await listGitFiles(repoRoot);
  } catch (error) {
    if (externalCommandState(error) !== EXTERNAL_COMMAND_STATES.INVALID_CONTEXT) throw error;
    return scanFilesystemDirectory(repoRoot, '');
  }
}

async function listGitFiles(repoRoot: string): Promise<RepositoryFileRecord[]> {
  const typeAt = createTypeReader(repoRoot);
  /** The file as it is on disk now; null when it is gone. */
  const current = (file: RepositoryFileRecord): RepositoryFileRecord | null => {
    const status = needsTimes(file) ? visibleStatus(path.join(repoRoot, file.path)) : null;
    const type = status ?? typeAt(file.path);
    if (type && file.kind === 'submodule') return file;
    if (type?.isSymbolicLink()) return fileRecord(file.path, 'symlink');
    if (!type?.isFile()) return null;
    return status ? fileRecord(file.path, null, status) : file;
  };
  // The tracked files are mostly known, and looked at while Git searches for others.
  const [tracked, untracked] = await Promise.all([
    trackedFiles(repoRoot).then((files) => files.map(current)),
    untrackedFiles(repoRoot).then((files) => files.map(current)),
  ]);
  return [...tracked, ...untracked].filter((file) => file !== null);
}

async function scanFilesystemDirectory(
  repoRoot: string,
  folder: string,
): Promise<RepositoryFileRecord[]> {
  const entries = await readdir(path.join(repoRoot, folder), { withFileTypes: true });
  const found: RepositoryFileRecord[][] = [];
  for (const entry of entries.filter(({ name }) => name !== '.git')) {
    const entryPath = path.join(folder, entry.name);
    if (entry.isDirectory()) {
      found.push(await ifAvailable(scanFilesystemDirectory(repoRoot, entryPath), []));
    } else if (entry.isSymbolicLink()) found.push([fileRecord(entryPath, 'symlink')]);
    else if (entry.isFile()) {
      const file = fileRecord(entryPath);
      const times = needsTimes(file) ? visibleStatus(path.join(repoRoot, entryPath)) : null;
      found.push([times ? fileRecord(entryPath, null, times) : file]);
    }
  }
  return found.flat();
}
