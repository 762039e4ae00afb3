import { realpath, rmdir, writeFile } from 'node:fs/promises';
import path from 'node:path';
import type { DirectoryCreationResult } from '../../types/file-operations.js';
import { makeFolder } from '../file-changes.js';
import type { GitRunner } from '../git/git-command.js';
import { pathVisibility } from '../git/hidden-files.js';
import { entryStatus } from '../repository/entry-types.js';
import { GITKEEP_FILENAME } from '../repository/file-record.js';
import { queueWrite } from '../write-queue.js';
import { normalizeEntryName, resolveExistingDirectory } from './entries.js';
import { type ManagedPlaceholders, managedPlaceholderKey } from './folder-placeholders.js';
import { operationError } from './operation-errors.js';
import { visibleFiles } from './visible-files.js';

interface DirectoryCreationOptions {
  readonly repoRoot: string;
  /** Empty for the repository's root. */
  readonly parentPath?: string;
  readonly name?: string;
  readonly locale?: string;
  readonly gitRunner?: GitRunner;
}

/** Whether something stands at a place that the tree shows. */
async function isTaken(root: string, place: string): Promise<boolean> {
  const status = entryStatus(path.join(root, place));
  if (!status?.isDirectory()) return status !== null;
  return (await visibleFiles(root, place)).length > 0;
}

/** Every check of a creation; writes nothing. */
export async function previewRepositoryDirectoryCreation({
  repoRoot,
  parentPath = '',
  name = '',
  locale = 'en',
  gitRunner,
}: DirectoryCreationOptions): Promise<DirectoryCreationResult> {
  const root = await realpath(repoRoot);
  const parent = await resolveExistingDirectory(root, parentPath, locale);
  const entryName = normalizeEntryName(name, locale);
  const directoryPath = path.posix.join(parent.relativePath, entryName);
  if (await isTaken(root, directoryPath)) {
    throw operationError('file_target_conflict', locale, { path: directoryPath });
  }
  const markerPath = `${directoryPath}/${GITKEEP_FILENAME}`;
  if ((await pathVisibility(root, markerPath, gitRunner)) === 'hidden') {
    throw operationError('folder_marker_ignored', locale, { path: markerPath });
  }
  return { path: directoryPath, markerPath, name: entryName };
}

export async function createRepositoryDirectory({
  managedPlaceholders,
  ...options
}: DirectoryCreationOptions & ManagedPlaceholders): Promise<DirectoryCreationResult> {
  const { locale = 'en' } = options;
  const result = await previewRepositoryDirectoryCreation(options);
  const root = await realpath(options.repoRoot);
  const folder = path.join(root, result.path);
  await queueWrite(folder, async () => {
    if (await isTaken(root, result.path)) {
      throw operationError('file_target_conflict', locale, { path: result.path });
    }
    await makeFolder(folder);
    try {
      await writeFile(path.join(root, result.markerPath), '', { flag: 'wx' });
    } catch (error) {
      await rmdir(folder).catch(() => undefined);
      throw error;
    }
  });
  managedPlaceholders?.add(managedPlaceholderKey(root, result.markerPath));
  return result;
}
