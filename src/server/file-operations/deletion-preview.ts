import { lstat } from 'node:fs/promises';
import path from 'node:path';
import type { PathDeletePreview } from '../../types/file-operations.js';
import type { GitRunner } from '../git/git-command.js';
import { hashFile } from '../hashes.js';
import { GITKEEP_FILENAME } from '../repository/file-record.js';
import { type FileOperationEntry, resolveDeletableEntry } from './entries.js';
import { entryFingerprint, operationFingerprint, referenceFingerprint } from './fingerprints.js';
import { fileGitRecoverability } from './git-recoverability.js';
import { operationError } from './operation-errors.js';
import { createReferencePlan, referenceSummary } from './reference-plan.js';
import { visibleFiles } from './visible-files.js';

export type InspectedFile = Pick<FileOperationEntry, 'absolutePath' | 'fileStat'>;

/** What a deletion takes with it, as it was found. */
interface InspectedDeletion {
  readonly preview: PathDeletePreview;
  readonly entry: FileOperationEntry;
  /** The file to delete: the entry itself, or the placeholder of a folder. */
  readonly file: InspectedFile | null;
}

export async function inspectDeletion(
  repoRoot: string,
  targetPath: string,
  locale: string,
  gitRunner: GitRunner,
): Promise<InspectedDeletion> {
  const entry = await resolveDeletableEntry(repoRoot, targetPath, locale);
  if (entry.kind === 'file') {
    return { preview: await filePreview(entry, gitRunner), entry, file: entry };
  }
  const file = await folderPlaceholder(entry, locale);
  return { preview: directoryPreview(entry, file !== null), entry, file };
}

async function filePreview(
  { root, absolutePath, relativePath, fileStat }: FileOperationEntry,
  gitRunner: GitRunner,
): Promise<PathDeletePreview> {
  const contentHash = await hashFile(absolutePath);
  const { reason, rawStatus } = await fileGitRecoverability(root, relativePath, gitRunner);
  const plan = await createReferencePlan({ repoRoot: root, targetPath: relativePath });
  return {
    path: relativePath,
    kind: 'file',
    fingerprint: operationFingerprint({
      operation: 'delete-file',
      path: relativePath,
      entry: entryFingerprint(fileStat),
      contentHash,
      gitStatus: rawStatus,
      reason,
      references: referenceFingerprint(plan),
    }),
    recoverableByGit: reason === 'git',
    requiresUnrecoverableConfirmation: reason !== 'git',
    recoverabilityReason: reason,
    ...referenceSummary(plan),
  };
}

/** The one thing that a folder may hold when it is deleted, beside what Git ignores. */
async function folderPlaceholder(
  { root, relativePath }: FileOperationEntry,
  locale: string,
): Promise<InspectedFile | null> {
  const [file, ...others] = await visibleFiles(root, relativePath);
  if (file === undefined) return null;
  if (others.length > 0 || file !== `${relativePath}/${GITKEEP_FILENAME}`) {
    throw operationError('directory_not_empty', locale);
  }
  const absolutePath = path.join(root, file);
  const fileStat = await lstat(absolutePath);
  if (!fileStat.isFile() || fileStat.size > 0) {
    throw operationError('directory_placeholder_modified', locale);
  }
  return { absolutePath, fileStat };
}

function directoryPreview(
  { relativePath, fileStat }: FileOperationEntry,
  placeholderOnly: boolean,
): PathDeletePreview {
  return {
    path: relativePath,
    kind: 'directory',
    fingerprint: operationFingerprint({
      operation: 'delete-directory',
      path: relativePath,
      entry: entryFingerprint(fileStat),
      placeholderOnly,
    }),
    recoverableByGit: true,
    requiresUnrecoverableConfirmation: false,
    ...referenceSummary({ files: [] }),
    placeholderOnly,
  };
}
