import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import type { RepositoryInfo } from '../../types/repository.js';

export type HeadState = Pick<RepositoryInfo, 'branch' | 'head'>;

/**
 * Branch and commit from Git's own files, in a fraction of the time that a Git process takes to
 * start. Null when they don't tell it plainly, as on a detached HEAD. They are small and every save
 * waits for them: in the background they would take many times as long.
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
    const commit = readReference(commonDir, `refs/heads/${branch}`);
    const head = /^([0-9a-f]{40,64})\n$/.exec(commit)?.[1];
    return head === undefined ? null : { branch, head };
  } catch {
    return null;
  }
}

/** What Git wrote for it: a file of its own, or, since it last tidied up, a line in a common one. */
function readReference(commonDir: string, name: string): string {
  const file = path.join(commonDir, name);
  if (existsSync(file)) return readFileSync(file, 'utf8');
  const packed = readFileSync(path.join(commonDir, 'packed-refs'), 'utf8');
  const end = packed.indexOf(` ${name}\n`);
  return end < 0 ? '' : `${packed.slice(packed.lastIndexOf('\n', end) + 1, end)}\n`;
}

/** What all worktrees of a repository share; the folder of a linked one names it. */
export function commonGitFolder(root: string): string {
  const gitFolder = worktreeGitFolder(root);
  try {
    return path.resolve(gitFolder, readFileSync(path.join(gitFolder, 'commondir'), 'utf8').trim());
  } catch {
    return gitFolder;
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
