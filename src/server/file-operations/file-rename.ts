import type { Stats } from 'node:fs';
import { lstat, rename } from 'node:fs/promises';
import path from 'node:path';
import type { FileRenamePreview } from '../../types/file-operations.js';
import { moveExclusively, overwriteFile } from '../file-changes.js';
import { hashFile } from '../hashes.js';
import { isMissingEntry } from '../repository/paths.js';
import { queueWrite } from '../write-queue.js';
import { type FileOperationEntry, normalizeEntryName, resolveRegularFile } from './entries.js';
import {
  assertCurrentFingerprint,
  entryFingerprint,
  operationFingerprint,
  referenceFingerprint,
} from './fingerprints.js';
import { operationError } from './operation-errors.js';
import { createReferencePlan, type ReferencePlan, referenceSummary } from './reference-plan.js';

export interface FileRenameOptions {
  readonly repoRoot: string;
  readonly filePath: string;
  readonly name: string;
  readonly locale?: string;
}

interface FileMove {
  readonly from: string;
  readonly to: string;
  /** The file system ignores letter case, and nothing else changes in the name. */
  readonly isSameEntry: boolean;
}

interface InspectedRename {
  readonly preview: FileRenamePreview;
  readonly source: FileOperationEntry;
  readonly move: FileMove;
  readonly plan: ReferencePlan;
}

function isSameEntry(left: Stats, right: Stats): boolean {
  return left.dev === right.dev && left.ino === right.ino;
}

/** The move to a new path, where nothing may stand but the file itself. */
async function plannedMove(
  { root, absolutePath: from, fileStat }: FileOperationEntry,
  targetPath: string,
  locale: string,
): Promise<FileMove> {
  const to = path.join(root, targetPath);
  try {
    const found = await lstat(to);
    if (isSameEntry(found, fileStat) && from.toLowerCase() === to.toLowerCase()) {
      return { from, to, isSameEntry: true };
    }
  } catch (error) {
    if (isMissingEntry(error)) return { from, to, isSameEntry: false };
    throw error;
  }
  throw operationError('file_target_conflict', locale, { path: targetPath });
}

async function inspectRename({
  repoRoot,
  filePath,
  name,
  locale = 'en',
}: FileRenameOptions): Promise<InspectedRename> {
  const source = await resolveRegularFile(repoRoot, filePath, locale);
  const newName = normalizeEntryName(name, locale);
  if (newName === path.posix.basename(source.relativePath)) {
    throw operationError('file_name_unchanged', locale);
  }
  const targetPath = path.posix.join(path.posix.dirname(source.relativePath), newName);
  const move = await plannedMove(source, targetPath, locale);
  const contentHash = await hashFile(source.absolutePath);
  const plan = await createReferencePlan({
    repoRoot: source.root,
    targetPath: source.relativePath,
    replacementPath: targetPath,
  });
  const fingerprint = operationFingerprint({
    operation: 'rename',
    path: source.relativePath,
    targetPath,
    entry: entryFingerprint(source.fileStat),
    contentHash,
    references: referenceFingerprint(plan),
  });
  const paths = { path: source.relativePath, targetPath, name: newName };
  return { preview: { ...paths, fingerprint, ...referenceSummary(plan) }, source, move, plan };
}

/** What a rename would do to the file and to the documents that refer to it; changes nothing. */
export async function previewRepositoryFileRename(
  options: FileRenameOptions,
): Promise<FileRenamePreview> {
  return (await inspectRename(options)).preview;
}

/** Renames a file as it was previewed; when any document cannot follow, nothing has changed. */
export async function renameRepositoryFile({
  fingerprint = '',
  ...options
}: FileRenameOptions & { readonly fingerprint?: string }): Promise<FileRenamePreview> {
  const { locale = 'en' } = options;
  const inspected = await inspectRename(options);
  const { preview, source, move, plan } = inspected;
  assertCurrentFingerprint(preview.fingerprint, fingerprint, locale);
  const documents = plan.files.map((document) => path.join(source.root, document.path));
  await queueWrite([move.from, move.to, ...documents], () =>
    renameWithReferences(inspected, locale),
  );
  return preview;
}

async function renameWithReferences(
  { preview, source, move, plan }: InspectedRename,
  locale: string,
): Promise<void> {
  const undo: (() => Promise<void>)[] = [];
  try {
    await moveFile(move, preview.targetPath, locale);
    undo.unshift(() => moveFile({ ...move, from: move.to, to: move.from }, preview.path, locale));
    for (const document of plan.files) {
      // A document that refers to itself has moved by now.
      const file = document.path === preview.path ? preview.targetPath : document.path;
      const { absolutePath } = await resolveRegularFile(source.root, file, locale);
      await replaceText(absolutePath, document.source, document.rewrittenSource, locale);
      undo.unshift(() =>
        replaceText(absolutePath, document.rewrittenSource, document.source, locale),
      );
    }
  } catch (error) {
    for (const step of undo) await step().catch(() => undefined);
    throw error;
  }
}

async function moveFile(
  { from, to, isSameEntry: changesOnlyCase }: FileMove,
  targetPath: string,
  locale: string,
): Promise<void> {
  if (changesOnlyCase) await rename(from, to);
  else if (!(await moveExclusively(from, to))) {
    throw operationError('file_target_conflict', locale, { path: targetPath });
  }
}

/** Gives a document a new text, unless it holds another one than expected by now. */
async function replaceText(
  file: string,
  expected: string,
  replacement: string,
  locale: string,
): Promise<void> {
  const check = (earlier: Buffer) => {
    if (!earlier.equals(Buffer.from(expected)))
      throw operationError('file_operation_stale', locale);
  };
  await overwriteFile(file, replacement, check);
}
