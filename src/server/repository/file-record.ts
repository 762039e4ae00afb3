import path from 'node:path';
import type { TreeFileKind } from '../../types/file-tree.js';
import { fileTypeForPath } from './file-types.js';
import { toPosixPath } from './paths.js';

interface FileTimes {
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

/** An empty file of this name keeps an otherwise empty folder in Git. */
export const GITKEEP_FILENAME = '.gitkeep';

/**
 * Whether a file is the Finder's note of how a folder looks on one Mac. It writes them unasked, and nobody sees
 * or misses one: new ones are not published, and none is a conflict. In Git's index a tab stands before each name.
 */
export const isFolderView = (file: string): boolean => /^(?:[^\t]+\/)?\.DS_Store$/.test(file);

export function fileRecord(
  relativePath: string,
  forcedKind: 'submodule' | 'symlink' | null = null,
  times: FileTimes | null = null,
): RepositoryFileRecord {
  const filePath = toPosixPath(relativePath);
  const record: RepositoryFileRecord = {
    path: filePath,
    kind: forcedKind ?? fileTypeForPath(filePath)?.kind ?? 'unknown',
    size: times?.size ?? null,
    mtimeMs: times?.mtimeMs ?? null,
    ctimeMs: times?.ctimeMs ?? null,
  };
  return forcedKind === null && times?.size === 0 && isPlaceholderPath(filePath)
    ? { ...record, kind: 'placeholder', placeholder: true }
    : record;
}

/** Titles are remembered by the times of their files, and a placeholder is known by its size. */
export function needsTimes({ path: filePath, kind }: RepositoryFileRecord): boolean {
  return kind === 'markdown' || (kind === 'unknown' && isPlaceholderPath(filePath));
}

function isPlaceholderPath(filePath: string): boolean {
  return path.posix.basename(filePath) === GITKEEP_FILENAME;
}
