import type { Stats } from 'node:fs';
import { access, lstat, realpath, stat } from 'node:fs/promises';
import path from 'node:path';
import { HttpStatusError } from '../../http-status-error.js';
import type { FileTypeInfo } from '../../types/files.js';
import { ExternalCommandOutputError, textProperty } from '../external-command.js';
import { gitCommandReportsMissingRepository, GitRepositoryNotFoundError } from '../git-errors.js';
import { type GitOptions, type GitRunner, literalPath, runGitCommand } from '../git/git-command.js';
import {
  extensionForPath,
  isMarkdownPath,
  openableFileTypeForPath,
  RAW_ASSET_EXTENSIONS,
} from './file-types.js';

export interface RepositoryPath {
  readonly absolutePath: string;
  /** With "/" separators; empty for the root. */
  readonly relativePath: string;
}

export interface RootedPath extends RepositoryPath {
  /** The real path of the repository's folder. */
  readonly root: string;
}

/** A file to open; links and submodules stand for themselves and are never read through. */
export interface OpenablePath extends RepositoryPath, FileTypeInfo {
  readonly fileStat: Stats;
}

export function toPosixPath(value: string): string {
  return path.sep === '/' ? value : value.replaceAll(path.sep, '/');
}

export function isInsideFolder(root: string, candidate: string): boolean {
  if (candidate === root) return true;
  return candidate.startsWith(root.endsWith(path.sep) ? root : root + path.sep);
}

/**
 * Whether a path leads to Git's own files, at any depth and in any spelling that a file system may
 * take for theirs: a document written there can break the repository.
 */
export function isGitOwned(root: string, absolutePath: string): boolean {
  if (!isInsideFolder(root, absolutePath)) return false;
  const segments = path.relative(root, absolutePath).toLowerCase().split(path.sep);
  return segments.includes('.git');
}

/** The path relative to the root, in the form that page and server exchange. */
export function relativeRepositoryPath(root: string, absolutePath: string): string {
  return toPosixPath(path.relative(root, absolutePath));
}

const runGitFromSubfolder: GitRunner = (cwd, args) =>
  runGitCommand(cwd, args, { searchParents: true });

export async function findRepoRoot(
  startDir = process.cwd(),
  { gitRunner = runGitFromSubfolder }: GitOptions = {},
): Promise<string> {
  const folder = await realpath(startDir).catch((error: unknown) => {
    throw isMissingEntry(error)
      ? new GitRepositoryNotFoundError(startDir, { cause: error })
      : error;
  });
  const args = ['rev-parse', '--show-toplevel'];
  const output = await gitRunner(folder, args).catch((error: unknown) => {
    if (!gitCommandReportsMissingRepository(error)) throw error;
    throw new GitRepositoryNotFoundError(startDir, { cause: error });
  });
  // A folder's name may end with a blank.
  const root = output.stdout.replace(/\r?\n$/, '');
  if (!path.isAbsolute(root) || /[\r\n\0]/.test(root)) {
    throw new ExternalCommandOutputError('git', args, 'an invalid repository root');
  }
  return root;
}

/** Below a folder that became a file there is nothing either. */
export function isMissingEntry(error: unknown): boolean {
  const code = textProperty(error, 'code');
  return code === 'ENOENT' || code === 'ENOTDIR';
}

/** Where a file became a folder there is no file any more, and callers take it as such. */
function noFile(message: string): Error {
  return Object.assign(new Error(message), { code: 'ENOENT' });
}

export function isExistingEntry(error: unknown): boolean {
  return textProperty(error, 'code') === 'EEXIST';
}

/** What nobody can look at counts as absent where the rest can be shown without it. */
export function isUnavailableEntry(error: unknown): boolean {
  return (
    isMissingEntry(error) || ['EACCES', 'EPERM', 'ELOOP'].includes(textProperty(error, 'code'))
  );
}

/** What a reading gives, or the fallback for an entry that nobody can look at. */
export async function ifAvailable<Result>(
  reading: Promise<Result>,
  fallback: Result,
): Promise<Result> {
  return reading.catch((error: unknown) => {
    if (isUnavailableEntry(error)) return fallback;
    throw error;
  });
}

/** Whether something can be reached at a path; a link that leads nowhere counts as nothing. */
export async function pathExists(candidate: string): Promise<boolean> {
  return access(candidate).then(
    () => true,
    () => false,
  );
}

/**
 * The name that Git has for what was found at a path. Most disks of Windows and Macs find a file in other letter case,
 * too, and those of Macs with accents apart from their letters.
 */
async function nameInGit(root: string, asked: string, found: string): Promise<string> {
  if (asked === asked.normalize() && asked === found.normalize()) return asked;
  // Nothing is looked up by the names of others, and a page asks for each of its pictures every two seconds.
  if (!isMarkdownPath(found)) return found;
  // The file itself comes first: what was asked for may be a link to it.
  const names = [found, asked, asked.normalize()];
  const args = ['ls-files', '--cached', '--others', '-z', '--', ...names.map(literalPath)];
  const { stdout } = await runGitCommand(root, args).catch(() => ({ stdout: '' }));
  const known = stdout.split('\0');
  return names.find((name) => known.includes(name)) ?? found;
}

export async function rootedPath(root: string, asked: string, found: string): Promise<RootedPath> {
  const relativePath = await nameInGit(
    root,
    relativeRepositoryPath(root, asked),
    relativeRepositoryPath(root, found),
  );
  return { root, absolutePath: path.join(root, relativePath), relativePath };
}

/** Asked of a path as it is written, and of the place that its links lead to. */
function requireNotGitOwned(root: string, absolutePath: string, inputPath: string): void {
  if (isGitOwned(root, absolutePath)) {
    throw new HttpStatusError(400, `The path leads to Git's own files: ${inputPath}`);
  }
}

export async function resolveInsideRepo(repoRoot: string, inputPath: string): Promise<RootedPath> {
  const root = await realpath(repoRoot);
  const candidate = path.resolve(root, inputPath);
  requireNotGitOwned(root, candidate, inputPath);
  const absolutePath = await realpath(candidate);
  if (!isInsideFolder(root, absolutePath)) {
    throw new Error(`Preview path must be inside the repository: ${inputPath}`);
  }
  requireNotGitOwned(root, absolutePath, inputPath);
  return rootedPath(root, candidate, absolutePath);
}

export async function resolvePreviewPath(
  repoRoot: string,
  inputPath: string,
): Promise<RepositoryPath> {
  const { absolutePath, relativePath } = await resolveInsideRepo(repoRoot, inputPath);
  if (!(await stat(absolutePath)).isFile()) {
    throw noFile(`Preview path must point to a file: ${inputPath}`);
  }
  if (!isMarkdownPath(absolutePath)) {
    throw new Error(`Preview path must be a Markdown or MDX file: ${inputPath}`);
  }
  return { absolutePath, relativePath };
}

export async function resolveRawAssetPath(
  repoRoot: string,
  inputPath: string,
): Promise<RepositoryPath & { readonly extension: string }> {
  const { absolutePath, relativePath } = await resolveInsideRepo(repoRoot, inputPath);
  if (!(await stat(absolutePath)).isFile()) {
    throw noFile(`Asset path must point to a file: ${inputPath}`);
  }
  const extension = extensionForPath(absolutePath);
  if (!RAW_ASSET_EXTENSIONS.has(extension)) {
    throw new Error(`Unsupported preview asset type: ${inputPath}`);
  }
  return { absolutePath, relativePath, extension };
}

/** Where a file can stand that is not there, perhaps without its folder either. */
export async function resolveMissingPath(repoRoot: string, inputPath: string): Promise<RootedPath> {
  const parentPath = path.dirname(inputPath);
  const parent = await resolveInsideRepo(repoRoot, parentPath).catch((error: unknown) => {
    // A drive that is missing has no folder around it.
    const isOutermost = parentPath === '.' || parentPath === inputPath;
    if (!isMissingEntry(error) || isOutermost) throw error;
    return resolveMissingPath(repoRoot, parentPath);
  });
  const { root } = parent;
  const absolutePath = path.join(parent.absolutePath, path.basename(inputPath));
  requireNotGitOwned(root, absolutePath, inputPath);
  return { root, absolutePath, relativePath: relativeRepositoryPath(root, absolutePath) };
}

interface RepositoryEntry extends RootedPath {
  readonly fileStat: Stats;
}

/** Finds an entry without following it, while the folders on the way to it are followed. */
export async function resolveRepositoryEntry(
  repoRoot: string,
  inputPath: string,
): Promise<RepositoryEntry> {
  const root = await realpath(repoRoot);
  const candidate = path.resolve(root, inputPath);
  requireNotGitOwned(root, candidate, inputPath);
  const absolutePath =
    candidate === root
      ? root
      : path.join(await realpath(path.dirname(candidate)), path.basename(candidate));
  if (!isInsideFolder(root, absolutePath)) {
    throw new Error(`Preview path must be inside the repository: ${inputPath}`);
  }
  requireNotGitOwned(root, absolutePath, inputPath);
  const fileStat = await lstat(absolutePath);
  const isDocument = fileStat.isFile() && isMarkdownPath(absolutePath);
  const found = isDocument ? await realpath(absolutePath) : absolutePath;
  return { ...(await rootedPath(root, candidate, found)), fileStat };
}

async function entryType(
  { absolutePath, fileStat }: RepositoryEntry,
  inputPath: string,
): Promise<FileTypeInfo> {
  const closed = { extension: '', editable: false, text: false, raw: false };
  if (fileStat.isSymbolicLink()) return { kind: 'symlink', ...closed };
  if (fileStat.isFile()) return openableFileTypeForPath(absolutePath);
  if (!fileStat.isDirectory()) {
    throw noFile(`Preview path must point to a repository file: ${inputPath}`);
  }
  const holdsRepository = await pathExists(path.join(absolutePath, '.git'));
  if (!holdsRepository) throw noFile(`Preview path must point to a file: ${inputPath}`);
  return { kind: 'submodule', ...closed };
}

export async function resolveOpenablePath(
  repoRoot: string,
  inputPath: string,
): Promise<OpenablePath> {
  const entry = await resolveRepositoryEntry(repoRoot, inputPath);
  const { absolutePath, relativePath, fileStat } = entry;
  return { absolutePath, relativePath, ...(await entryType(entry, inputPath)), fileStat };
}

export async function resolveExistingRepoPath(
  repoRoot: string,
  inputPath = '',
): Promise<RootedPath & { readonly fileStat: Stats }> {
  const root = await realpath(repoRoot);
  const outside = () => new HttpStatusError(400, `路径必须位于当前仓库内：${inputPath}`);
  const candidate = path.resolve(root, inputPath || '.');
  if (!isInsideFolder(root, candidate)) throw outside();
  requireNotGitOwned(root, candidate, inputPath);
  const absolutePath = await realpath(candidate);
  if (!isInsideFolder(root, absolutePath)) throw outside();
  requireNotGitOwned(root, absolutePath, inputPath);
  const fileStat = await stat(absolutePath);
  return { ...(await rootedPath(root, candidate, absolutePath)), fileStat };
}
