import { lstatSync, type Stats } from 'node:fs';
import { readdir } from 'node:fs/promises';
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
const KINDS_BY_MODE: ReadonlyMap<string, 'submodule' | 'symlink'> = new Map([
  [SUBMODULE_MODE, 'submodule'],
  ['120000', 'symlink'],
]);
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

interface GitPaths {
  /** Mode by path, as the index has it; untracked files have none. */
  readonly modes: ReadonlyMap<string, string>;
  /** Tracked paths that are not what the index says, perhaps gone. */
  readonly changed: ReadonlySet<string>;
}

async function listGitPaths(repoRoot: string): Promise<GitPaths> {
  const list = async (...args: string[]) =>
    (await runGitCommand(repoRoot, ['ls-files', ...args, '-z'])).stdout.split('\0').filter(Boolean);
  const [tracked, untracked, changed] = await Promise.all([
    list('--stage'),
    list('--others', '--exclude-standard'),
    list('--deleted', '--modified'),
  ]);
  const modes = new Map<string, string>();
  for (const record of tracked) {
    const tab = record.indexOf('\t');
    modes.set(record.slice(tab + 1), record.slice(0, record.indexOf(' ')));
  }
  for (const filePath of untracked) if (!modes.has(filePath)) modes.set(filePath, '');
  return { modes, changed: new Set(changed) };
}

async function listGitFiles(repoRoot: string): Promise<RepositoryFileRecord[]> {
  const { modes, changed } = await listGitPaths(repoRoot);
  return [...modes].flatMap(([filePath, mode]): RepositoryFileRecord[] => {
    const isUncertain = mode === '' || changed.has(filePath);
    if (!isUncertain && !needsTimes(filePath)) {
      return [fileRecord(filePath, KINDS_BY_MODE.get(mode) ?? null)];
    }
    const status = entryStatus(path.join(repoRoot, filePath));
    if (!status) return [];
    if (mode === SUBMODULE_MODE) return [fileRecord(filePath, 'submodule')];
    if (status.isSymbolicLink()) return [fileRecord(filePath, 'symlink')];
    return status.isFile() ? [fileRecord(filePath, null, status)] : [];
  });
}

/**
 * A file's own status, or null when it is gone, also because a folder on its way became a file.
 * Thousands of these calls take milliseconds; the same calls in the background take seconds.
 */
function entryStatus(absolutePath: string): Stats | null {
  try {
    return lstatSync(absolutePath);
  } catch (error) {
    const code = error instanceof Error && 'code' in error ? error.code : '';
    if (code === 'ENOENT' || code === 'ENOTDIR') return null;
    throw error;
  }
}

/** Titles are remembered by the times of their files, and a placeholder is known by its size. */
function needsTimes(filePath: string): boolean {
  return isMarkdownPath(filePath) || path.posix.basename(filePath) === PLACEHOLDER_NAME;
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
      const times = needsTimes(entryPath) ? entryStatus(path.join(repoRoot, entryPath)) : null;
      records.push(fileRecord(entryPath, null, times));
    }
  }
  return records;
}
