import { mkdir, readdir, realpath, rmdir, writeFile } from 'node:fs/promises';
import path from 'node:path';
import type { DirectoryCreationResult } from '../../types/file-operations.js';
import type { GitRunner } from '../git/git-command.js';
import { pathVisibility } from '../git/hidden-files.js';
import { entryStatus } from '../repository/entry-types.js';
import { GITKEEP_FILENAME } from '../repository/file-record.js';
import { queueWrite } from '../write-queue.js';
import { normalizeEntryName, resolveExistingDirectory } from './entries.js';
import { type ManagedPlaceholders, managedPlaceholderKey } from './folder-placeholders.js';
import { operationError } from './operation-errors.js';

interface DirectoryCreationOptions {
  readonly repoRoot: string;
  /** Empty for the repository's root. */
  readonly parentPath?: string;
  readonly name?: string;
  readonly locale?: string;
  readonly gitRunner?: GitRunner;
}

/**
 * Whether something stands at a place. A folder without any file does not count: Git knows only of
 * files, so the tree does not show one whose last document is gone.
 */
async function isTaken(absolutePath: string): Promise<boolean> {
  const status = entryStatus(absolutePath);
  if (!status?.isDirectory()) return status !== null;
  const entries = await readdir(absolutePath, { recursive: true, withFileTypes: true });
  return entries.some((entry) => !entry.isDirectory());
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
  if (await isTaken(path.join(root, directoryPath))) {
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
    if (await isTaken(folder)) {
      throw operationError('file_target_conflict', locale, { path: result.path });
    }
    await mkdir(folder, { recursive: true });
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
