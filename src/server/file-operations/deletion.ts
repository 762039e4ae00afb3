import { lstatSync, unlinkSync } from 'node:fs';
import { rmdir, writeFile } from 'node:fs/promises';
import { isDeepStrictEqual } from 'node:util';
import type { PathDeletePreview } from '../../types/file-operations.js';
import { type GitRunner, runGitCommand } from '../git/git-command.js';
import { GITKEEP_FILENAME } from '../repository/file-record.js';
import { whenFree } from '../when-free.js';
import { queueWrite } from '../write-queue.js';
import { type InspectedFile, inspectDeletion } from './deletion-preview.js';
import type { FileOperationEntry } from './entries.js';
import { assertCurrentFingerprint, entryFingerprint } from './fingerprints.js';
import { type ManagedPlaceholders, managedPlaceholderKey } from './folder-placeholders.js';
import { operationError } from './operation-errors.js';
import { visibleFiles } from './visible-files.js';

interface PathDeleteOptions {
  readonly repoRoot: string;
  readonly targetPath: string;
  readonly locale?: string;
  readonly gitRunner?: GitRunner;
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
    if (file) await whenFree(() => deleteUnchangedFile(file, locale));
    if (entry.kind === 'directory') await deleteEmptyFolder(entry, file, locale);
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
  { root, absolutePath, relativePath }: FileOperationEntry,
  placeholder: InspectedFile | null,
  locale: string,
): Promise<void> {
  try {
    await whenFree(() => rmdir(absolutePath));
  } catch (cause) {
    if (placeholder) {
      // What Git ignores stays, and the tree shows the folder no more.
      if ((await visibleFiles(root, relativePath)).length === 0) return;
      await writeFile(placeholder.absolutePath, '', { flag: 'wx' }).catch(() => undefined);
    }
    throw operationError('directory_not_empty', locale, { cause });
  }
}
