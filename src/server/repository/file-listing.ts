import { lstat, readdir } from 'node:fs/promises';
import path from 'node:path';
import type { TreeFileKind } from '../../types/file-tree.js';
import { EXTERNAL_COMMAND_STATES, externalCommandState } from '../external-command.js';
import { runGitCommand } from '../git/git-command.js';
import { fileTypeForPath, isMarkdownPath } from './file-types.js';
import { toPosixPath } from './paths.js';

export interface FileTimes {
  readonly size: number;
  readonly mtimeMs: number;
  readonly ctimeMs: number;
}

/** A file of the repository as Git sees it. Size and times are null where nobody needs them. */
export interface RepositoryFileRecord {
  readonly path: string;
  readonly kind: TreeFileKind;
  readonly size: number | null;
  readonly mtimeMs: number | null;
  readonly ctimeMs: number | null;
  /** An empty ".gitkeep", which only keeps its folder. */
  readonly placeholder?: true;
  readonly title?: string;
}

const SUBMODULE_MODE = '160000';
const PLACEHOLDER_NAME = '.gitkeep';

export function fileRecord(
  relativePath: string,
  forcedKind: 'submodule' | 'symlink' | null = null,
  times: FileTimes | null = null,
): RepositoryFileRecord {
  const filePath = toPosixPath(relativePath);
  const isPlaceholder =
    forcedKind === null && times?.size === 0 && path.posix.basename(filePath) === PLACEHOLDER_NAME;
  return {
    path: filePath,
    kind:
      forcedKind ??
      (isPlaceholder ? 'placeholder' : (fileTypeForPath(filePath)?.kind ?? 'unknown')),
    size: times?.size ?? null,
    mtimeMs: times?.mtimeMs ?? null,
    ctimeMs: times?.ctimeMs ?? null,
    ...(isPlaceholder ? { placeholder: true } : {}),
  };
}

/** Tracked files and those that Git would add; every file where there is no work tree. */
export async function listRepositoryFiles(repoRoot: string): Promise<RepositoryFileRecord[]> {
  try {
    return await listGitFiles(repoRoot);
  } catch (error) {
    if (externalCommandState(error) !== EXTERNAL_COMMAND_STATES.INVALID_CONTEXT) throw error;
    return scanFilesystemDirectory(repoRoot, '');
  }
}

/** The paths that Git lists, each with its mode; untracked ones have none. */
async function listGitPaths(repoRoot: string): Promise<Map<string, string>> {
  const list = async (...args: string[]) =>
    (await runGitCommand(repoRoot, ['ls-files', ...args, '-z'])).stdout.split('\0').filter(Boolean);
  const [tracked, untracked] = await Promise.all([
    list('--stage'),
    list('--others', '--exclude-standard'),
  ]);
  const modes = new Map<string, string>();
  for (const record of tracked) {
    const tab = record.indexOf('\t');
    modes.set(record.slice(tab + 1), record.slice(0, record.indexOf(' ')));
  }
  for (const filePath of untracked) if (!modes.has(filePath)) modes.set(filePath, '');
  return modes;
}

async function listGitFiles(repoRoot: string): Promise<RepositoryFileRecord[]> {
  const records = await Promise.all(
    [...(await listGitPaths(repoRoot))].map(async ([filePath, mode]) => {
      const status = await lstat(path.join(repoRoot, filePath)).catch((error: unknown) => {
        if (isMissing(error)) return null;
        throw error;
      });
      if (!status) return null;
      if (mode === SUBMODULE_MODE) return fileRecord(filePath, 'submodule');
      if (status.isSymbolicLink()) return fileRecord(filePath, 'symlink');
      return status.isFile() ? fileRecord(filePath, null, status) : null;
    }),
  );
  return records.filter((record) => record !== null);
}

/** A tracked file is also gone when one of its folders became a file. */
function isMissing(error: unknown): boolean {
  return (
    error instanceof Error && 'code' in error && ['ENOENT', 'ENOTDIR'].includes(String(error.code))
  );
}

async function scanFilesystemDirectory(
  repoRoot: string,
  folder: string,
): Promise<RepositoryFileRecord[]> {
  const entries = await readdir(path.join(repoRoot, folder), { withFileTypes: true });
  const records: RepositoryFileRecord[] = [];
  for (const entry of entries) {
    const entryPath = path.join(folder, entry.name);
    if (entry.name === '.git') continue;
    if (entry.isDirectory()) records.push(...(await scanFilesystemDirectory(repoRoot, entryPath)));
    else if (entry.isSymbolicLink()) records.push(fileRecord(entryPath, 'symlink'));
    else if (entry.isFile()) {
      const needsTimes = entry.name === PLACEHOLDER_NAME || isMarkdownPath(entry.name);
      const times = needsTimes ? await lstat(path.join(repoRoot, entryPath)) : null;
      records.push(fileRecord(entryPath, null, times));
    }
  }
  return records;
}
