import { mkdir, realpath, rmdir, writeFile } from 'node:fs/promises';
import path from 'node:path';
import type { DirectoryCreationResult } from '../../types/file-operations.js';
import { isExternalCommandExit } from '../external-command.js';
import { entryExists } from '../file-changes.js';
import { type GitRunner, runGitCommand } from '../git/git-command.js';
import { GITKEEP_FILENAME } from '../repository/file-record.js';
import { isExistingEntry } from '../repository/paths.js';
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

async function gitPathIsIgnored(
  root: string,
  file: string,
  gitRunner: GitRunner,
): Promise<boolean> {
  try {
    // This one command takes no other mark for a literal path.
    await gitRunner(root, ['check-ignore', '--no-index', '-q', '--', `./${file}`]);
    return true;
  } catch (error) {
    if (isExternalCommandExit(error, 1)) return false;
    throw error;
  }
}

/** Every check of a creation; writes nothing. */
export async function previewRepositoryDirectoryCreation({
  repoRoot,
  parentPath = '',
  name = '',
  locale = 'en',
  gitRunner = runGitCommand,
}: DirectoryCreationOptions): Promise<DirectoryCreationResult> {
  const root = await realpath(repoRoot);
  const parent = await resolveExistingDirectory(root, parentPath, locale);
  const entryName = normalizeEntryName(name, locale);
  const directoryPath = path.posix.join(parent.relativePath, entryName);
  if (await entryExists(path.join(root, directoryPath))) {
    throw operationError('file_target_conflict', locale, { path: directoryPath });
  }
  const markerPath = `${directoryPath}/${GITKEEP_FILENAME}`;
  if (await gitPathIsIgnored(root, markerPath, gitRunner)) {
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
    await mkdir(folder).catch((cause: unknown) => {
      if (!isExistingEntry(cause)) throw cause;
      throw operationError('file_target_conflict', locale, { path: result.path, cause });
    });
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
