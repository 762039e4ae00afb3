import { lstatSync, unlinkSync } from 'node:fs';
import { mkdir, realpath, rmdir, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { DirectoryCreationResult, PathDeletePreview } from '../../types/file-operations.js';
import { isExternalCommandExit } from '../external-command.js';
import { entryExists } from '../file-changes.js';
import { type GitRunner, runGitCommand } from '../git/git-command.js';
import { GITKEEP_FILENAME } from '../repository/file-record.js';
import { isExistingEntry } from '../repository/paths.js';
import { queueWrite } from '../write-queue.js';
import { type InspectedFile, inspectDeletion } from './deletion-preview.js';
import { normalizeEntryName, resolveExistingDirectory } from './entries.js';
import { assertCurrentFingerprint, entryFingerprint } from './fingerprints.js';
import { managedPlaceholderKey } from './folder-placeholders.js';
import { operationError } from './operation-errors.js';

interface OperationOptions {
  readonly repoRoot: string;
  readonly locale?: string;
  readonly gitRunner?: GitRunner;
}

export interface DirectoryCreationOptions extends OperationOptions {
  /** Empty for the repository's root. */
  readonly parentPath?: string;
  readonly name?: string;
}

interface ManagedPlaceholders {
  /** The placeholders that this server made; see `managedPlaceholderKey`. */
  readonly managedPlaceholders?: Set<string>;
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

export interface PathDeleteOptions extends OperationOptions {
  readonly targetPath: string;
}

/** What a deletion would take with it; changes nothing. */
export async function previewRepositoryDelete({
  repoRoot,
  targetPath,
  locale = 'en',
  gitRunner = runGitCommand,
}: PathDeleteOptions): Promise<PathDeletePreview> {
  return (await inspectDeletion(repoRoot, targetPath, locale, gitRunner)).preview;
}

/** Deletes a file or an empty folder as it was previewed. */
export async function deleteRepositoryPath({
  repoRoot,
  targetPath,
  fingerprint = '',
  confirmUnrecoverable = false,
  locale = 'en',
  gitRunner = runGitCommand,
  managedPlaceholders,
}: PathDeleteOptions &
  ManagedPlaceholders & {
    readonly fingerprint?: string;
    /** The user gives up content that Git cannot bring back. */
    readonly confirmUnrecoverable?: boolean;
  }): Promise<PathDeletePreview> {
  const { preview, entry, file } = await inspectDeletion(repoRoot, targetPath, locale, gitRunner);
  assertCurrentFingerprint(preview.fingerprint, fingerprint, locale);
  if (preview.requiresUnrecoverableConfirmation && !confirmUnrecoverable) {
    throw operationError('file_delete_unrecoverable_confirmation_required', locale);
  }
  await queueWrite(entry.absolutePath, async () => {
    if (file) deleteUnchangedFile(file, locale);
    if (entry.kind === 'directory') await deleteEmptyFolder(entry.absolutePath, file, locale);
  });
  const marker = entry.kind === 'file' ? preview.path : `${preview.path}/${GITKEEP_FILENAME}`;
  managedPlaceholders?.delete(managedPlaceholderKey(entry.root, marker));
  return preview;
}

/** Looking for references takes its time, and meanwhile somebody may have saved the file. */
function deleteUnchangedFile({ absolutePath, fileStat }: InspectedFile, locale: string): void {
  // Without a pause between the two, hardly anything can come in between.
  const current = lstatSync(absolutePath, { throwIfNoEntry: false });
  if (!current || !isDeepStrictEqual(entryFingerprint(current), entryFingerprint(fileStat))) {
    throw operationError('file_operation_stale', locale);
  }
  unlinkSync(absolutePath);
}

async function deleteEmptyFolder(
  folder: string,
  placeholder: InspectedFile | null,
  locale: string,
): Promise<void> {
  try {
    await rmdir(folder);
  } catch (cause) {
    if (placeholder) {
      await writeFile(placeholder.absolutePath, '', { flag: 'wx' }).catch(() => undefined);
    }
    throw operationError('directory_not_empty', locale, { cause });
  }
}
