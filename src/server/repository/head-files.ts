import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { RepositoryInfo } from '../../types/repository.js';

export type HeadState = Pick<RepositoryInfo, 'branch' | 'head'>;

/**
 * Branch and commit from Git's own files, in a fraction of the time that a Git process takes to
 * start. Null when they don't tell it plainly, as on a detached HEAD or with packed references. They
 * are tiny and every save waits for them: in the background they would take many times as long.
 */
export function readHeadFiles({
  root,
  commonDir,
}: Pick<RepositoryInfo, 'root' | 'commonDir'>): HeadState | null {
  if (commonDir === '') return null;
  try {
    const gitFolder = worktreeGitFolder(root);
    const name = readFileSync(path.join(gitFolder, 'HEAD'), 'utf8');
    const branch = /^ref: refs\/heads\/(.+)\n$/.exec(name)?.[1];
    if (branch === undefined) return null;
    const commit = readFileSync(path.join(commonDir, 'refs/heads', branch), 'utf8');
    const head = /^([0-9a-f]{40,64})\n$/.exec(commit)?.[1];
    return head === undefined ? null : { branch, head };
  } catch {
    return null;
  }
}

/** The folder itself, or for a linked worktree a file that names it. */
export function worktreeGitFolder(root: string): string {
  const entry = path.join(root, '.git');
  try {
    const folder = /^gitdir: (.+)\n$/.exec(readFileSync(entry, 'utf8'))?.[1];
    return folder === undefined ? entry : path.resolve(root, folder);
  } catch {
    return entry;
  }
}
