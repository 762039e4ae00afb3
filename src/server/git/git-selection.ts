import type { RepositoryChange } from '../../types/git.js';
import { normalizeGitPath } from './git-status.js';

function isSelectable(path: string): boolean {
  return (
    path !== '' &&
    !path.startsWith('/') &&
    !path.startsWith('.git/') &&
    !path.split('/').includes('..')
  );
}

/** The usable paths of a list that came with a request, each once. */
export function normalizeSelectedFiles(files: unknown): string[] {
  if (!Array.isArray(files)) return [];
  const paths = files.map((file: unknown) =>
    normalizeGitPath(typeof file === 'string' ? file : ''),
  );
  return [...new Set(paths.filter(isSelectable))];
}

/** The selected paths, each followed by the one it was renamed from; a copy leaves its source be. */
export function pathsWithOrigins(
  files: readonly string[],
  changes: readonly RepositoryChange[],
): string[] {
  const origins = new Map<string, string>();
  for (const { path, oldPath, rawStatus } of changes) {
    if (oldPath !== undefined && rawStatus.includes('R')) origins.set(path, oldPath);
  }
  return files.flatMap((path) => {
    const origin = origins.get(path);
    return origin === undefined ? [path] : [path, origin];
  });
}
