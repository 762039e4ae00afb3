import path from 'node:path';
import { entryStatus } from '../repository/entry-types.js';
import { worktreeGitFolder } from '../repository/head-files.js';
import type { GitRunner } from './git-command.js';
import { foldersOf, hiddenPlaces, pathPattern } from './hidden-files.js';

/** Also takes new files outside the part of the repository that is checked out. */
export function addAll(repoRoot: string): readonly string[] {
  const parts = path.join(worktreeGitFolder(repoRoot), 'info/sparse-checkout');
  // Gits before 2.34 do not know the option.
  return ['add', '--all', ...(entryStatus(parts) ? ['--sparse'] : [])];
}

/**
 * What "git add --all" must not take along: files that are hidden here, and repositories inside this
 * one. Submodules Git lists with a mode of theirs, clones and linked worktrees as untracked folders.
 */
export async function pathsToLeaveOut(
  root: string,
  gitRunner: GitRunner,
): Promise<readonly string[]> {
  const args = ['ls-files', '--stage', '--others', '--exclude-standard', '-z'];
  const [{ stdout }, placeOf] = await Promise.all([gitRunner(root, args), hiddenPlaces(root)]);
  const entries = stdout.split('\0');
  const repositories = entries
    .filter((entry) => entry.startsWith('160000 ') || entry.endsWith('/'))
    .map((entry) => entry.replace(/^160000 .*?\t/, ''));
  const hidden = entries.filter((entry) => placeOf(entry) !== '');
  if (hidden.length === 0) return repositories;

  // Git compares each file with each name, so a folder stands for all that is in it, unless Git tracks
  // some of that.
  const tracked = entries.flatMap((entry) => /^\d{6} .*?\t([^]*)/.exec(entry)?.[1] ?? []);
  const sharedFolders = new Set(tracked.flatMap(foldersOf));
  const nameFor = (file: string) => {
    const place = placeOf(file);
    const folders = foldersOf(file).filter((folder) => folder.startsWith(place));
    return folders.find((folder) => !sharedFolders.has(folder) && isReadable(folder)) ?? file;
  };
  return [...new Set([...repositories, ...hidden.map(nameFor)])];
}

/** Whether Git finds the path by its name; others it finds by a pattern. */
export const isReadable = (file: string) => !file.includes('\uFFFD');

/** Everything but some paths, as Git reads it from a file. */
export function allBut(paths: readonly string[]): readonly string[] {
  const leaveOut = (file: string) =>
    isReadable(file) ? `:(exclude,literal)${file}` : `:(exclude,glob)${pathPattern(file)}`;
  return ['.', ...paths.map(leaveOut)];
}
