import type { Stats } from 'node:fs';
import { lstat, realpath } from 'node:fs/promises';
import path from 'node:path';
import {
  isInsideFolder,
  isMissingEntry,
  type RootedPath,
  toPosixPath,
} from '../repository/paths.js';
import { holdsUnsupportedCharacter, isDeviceName } from '../repository/portable-names.js';
import { type FileOperationErrorCode, operationError } from './operation-errors.js';

/** Something on disk that an operation works on; it is never a link, nor reached through one. */
interface ExistingEntry extends RootedPath {
  readonly fileStat: Stats;
}

export interface FileOperationEntry extends ExistingEntry {
  readonly kind: 'file' | 'directory';
}

export function normalizeRelativePath(
  value: string,
  locale: string,
  { allowEmpty = false } = {},
): string {
  // Windows alone separates with "\": elsewhere "a\b.md" is another file than "a/b.md".
  const text = toPosixPath(value);
  if (allowEmpty && (text === '' || text === '.')) return '';
  if (text === '') throw operationError('file_path_required', locale);
  const isSafe =
    !/^[a-z]:[\\/]/i.test(text) &&
    text.split('/').every((segment) => !['', '.', '..', '.git'].includes(segment.toLowerCase()));
  if (!isSafe) throw operationError('file_path_invalid', locale);
  return text;
}

/** The trimmed name, if every system that the repository is cloned to can have such an entry. */
export function normalizeEntryName(value: string, locale: string): string {
  const name = value.trim();
  if (name === '') throw operationError('file_name_required', locale);
  if (holdsUnsupportedCharacter(name)) throw operationError('file_name_invalid', locale);
  // A device keeps its name with any extension.
  const [stem = ''] = name.split('.', 1);
  if (name.toLowerCase() === '.git' || isDeviceName(stem)) {
    throw operationError('file_name_reserved', locale);
  }
  return name;
}

/** What a caller accepts at a path, and how it refuses the rest. */
interface EntryRule {
  readonly missing: FileOperationErrorCode;
  readonly unfit: FileOperationErrorCode;
  readonly accepts: (fileStat: Stats) => boolean;
}

async function resolveEntry(
  root: string,
  relativePath: string,
  locale: string,
  { missing, unfit, accepts }: EntryRule,
): Promise<ExistingEntry> {
  const absolutePath = path.join(root, relativePath);
  const refuseMissing = (error: unknown): never => {
    throw isMissingEntry(error)
      ? operationError(missing, locale, { path: relativePath, cause: error })
      : error;
  };
  const fileStat = await lstat(absolutePath).catch(refuseMissing);
  if (!accepts(fileStat)) throw operationError(unfit, locale);
  const physicalPath = await realpath(absolutePath).catch(refuseMissing);
  if (!isInsideFolder(root, physicalPath)) {
    throw operationError('file_path_outside_repository', locale);
  }
  // Disks may have other letter case than Git, and those of Macs an accented letter as two characters.
  const spelling = (place: string) => place.normalize().toLowerCase();
  if (spelling(physicalPath) !== spelling(absolutePath)) {
    throw operationError('file_path_symlinked', locale);
  }
  return { root, absolutePath, relativePath, fileStat };
}

export async function resolveDeletableEntry(
  repoRoot: string,
  targetPath: string,
  locale: string,
): Promise<FileOperationEntry> {
  const root = await realpath(repoRoot);
  const entry = await resolveEntry(root, normalizeRelativePath(targetPath, locale), locale, {
    missing: 'file_unavailable',
    unfit: 'regular_file_required',
    accepts: (fileStat) => fileStat.isFile() || fileStat.isDirectory(),
  });
  return { ...entry, kind: entry.fileStat.isFile() ? 'file' : 'directory' };
}

export async function resolveRegularFile(
  repoRoot: string,
  filePath: string,
  locale: string,
): Promise<FileOperationEntry> {
  const entry = await resolveDeletableEntry(repoRoot, filePath, locale);
  if (entry.kind !== 'file') throw operationError('regular_file_required', locale);
  return entry;
}

/** A folder to put something into; the empty path is the repository's root. */
export async function resolveExistingDirectory(
  root: string,
  directoryPath: string,
  locale: string,
): Promise<ExistingEntry> {
  const relativePath = normalizeRelativePath(directoryPath, locale, { allowEmpty: true });
  return resolveEntry(root, relativePath, locale, {
    missing: 'directory_unavailable',
    unfit: 'directory_required',
    accepts: (fileStat) => fileStat.isDirectory(),
  });
}
