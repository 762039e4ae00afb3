import { rename } from 'node:fs/promises';
import path from 'node:path';
import type { FileRenamePreview } from '../../types/file-operations.js';
import { withJournal } from '../change-journal.js';
import { forgetSavedWords } from '../documents/saved-words.js';
import { textProperty } from '../external-command.js';
import { type FileChange, moveExclusively, overwriteFile } from '../file-changes.js';
import type { GitRunner } from '../git/git-command.js';
import { hashFile } from '../hashes.js';
import { entryIdentity, entryStatus, isSameEntry } from '../repository/entry-types.js';
import { relativeRepositoryPath } from '../repository/paths.js';
import { whenFree } from '../when-free.js';
import { queueWrite } from '../write-queue.js';
import { type FileOperationEntry, normalizeEntryName, resolveRegularFile } from './entries.js';
import {
  assertCurrentFingerprint,
  entryFingerprint,
  operationFingerprint,
  referenceFingerprint,
} from './fingerprints.js';
import { checkNewName } from './new-names.js';
import { operationError } from './operation-errors.js';
import {
  createReferencePlan,
  type ReferencePlan,
  type ReferencePlanFile,
  referenceSummary,
} from './reference-plan.js';

interface FileRenameOptions {
  readonly repoRoot: string;
  readonly filePath: string;
  readonly name: string;
  readonly locale?: string;
  readonly gitRunner?: GitRunner;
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
  /** Keeps a private file private under its new name. */
  readonly keepPrivate: () => Promise<void>;
}

/** The move to a new path, where nothing may stand but the file itself. */
function plannedMove(
  { root, absolutePath: from }: FileOperationEntry,
  targetPath: string,
  locale: string,
): FileMove {
  const to = path.join(root, targetPath);
  if (!entryStatus(to)) return { from, to, isSameEntry: false };
  if (isSameEntry(from, to) && from.toLowerCase() === to.toLowerCase()) {
    return { from, to, isSameEntry: true };
  }
  throw operationError('file_target_conflict', locale, { path: targetPath });
}

async function inspectRename({
  repoRoot,
  filePath,
  name,
  locale = 'en',
  gitRunner,
}: FileRenameOptions): Promise<InspectedRename> {
  const source = await resolveRegularFile(repoRoot, filePath, locale);
  const newName = normalizeEntryName(name, locale);
  if (newName === path.posix.basename(source.relativePath)) {
    throw operationError('file_name_unchanged', locale);
  }
  const targetPath = path.posix.join(path.posix.dirname(source.relativePath), newName);
  const move = plannedMove(source, targetPath, locale);
  const keepPrivate = await checkNewName({
    root: source.root,
    path: targetPath,
    source: source.relativePath,
    locale,
    gitRunner,
  });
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
  const preview = { ...paths, fingerprint, ...referenceSummary(plan) };
  return { preview, source, move, plan, keepPrivate };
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
  const { preview, source, move, plan, keepPrivate } = inspected;
  assertCurrentFingerprint(preview.fingerprint, fingerprint, locale);
  const changes = uniqueFiles(source.root, plan.files).map((document): FileChange => {
    // A document that refers to itself moves first.
    const file = document.path === preview.path ? preview.targetPath : document.path;
    return {
      file: path.join(source.root, file),
      earlier: Buffer.from(document.source),
      content: Buffer.from(document.rewrittenSource),
    };
  });
  await keepPrivate();
  await queueWrite([move.from, move.to, ...changes.map(({ file }) => file)], () =>
    withJournal(source.root, { move, changes }, () =>
      renameWithReferences(inspected, changes, locale),
    ),
  );
  return preview;
}

/** A file with two names gets its new text once, or it would count as changed by somebody else. */
function uniqueFiles(root: string, documents: readonly ReferencePlanFile[]): ReferencePlanFile[] {
  const seen = new Set<string | null>();
  return documents.filter((document) => {
    const identity = entryIdentity(path.join(root, document.path));
    return !seen.has(identity) && seen.add(identity);
  });
}

async function renameWithReferences(
  { preview, source, move }: InspectedRename,
  changes: readonly FileChange[],
  locale: string,
): Promise<void> {
  const undo: (() => Promise<unknown>)[] = [];
  try {
    await moveFile(move, preview.targetPath, locale);
    forgetSavedWords(source.root, move.to);
    undo.unshift(() => moveFile({ ...move, from: move.to, to: move.from }, preview.path, locale));
    for (const change of changes) {
      const { file, earlier, content } = change;
      const document = relativeRepositoryPath(source.root, file);
      await resolveRegularFile(source.root, document, locale);
      await rewriteLinks(change, document, locale);
      undo.unshift(() =>
        whenFree(() => overwriteFile({ file, earlier: content, content: earlier })),
      );
    }
  } catch (error) {
    for (const step of undo) await step().catch(() => undefined);
    throw error;
  }
}

async function rewriteLinks(change: FileChange, document: string, locale: string): Promise<void> {
  try {
    if (await whenFree(() => overwriteFile(change))) return;
  } catch (cause) {
    if (!['EACCES', 'EPERM'].includes(textProperty(cause, 'code'))) throw cause;
    throw operationError('file_link_protected', locale, { path: document, cause });
  }
  throw operationError('file_operation_stale', locale);
}

async function moveFile(
  { from, to, isSameEntry: changesOnlyCase }: FileMove,
  targetPath: string,
  locale: string,
): Promise<void> {
  if (changesOnlyCase) await whenFree(() => rename(from, to));
  else if (!(await moveExclusively(from, to))) {
    throw operationError('file_target_conflict', locale, { path: targetPath });
  }
}
