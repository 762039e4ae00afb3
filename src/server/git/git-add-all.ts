import type { GitRunner } from './git-command.js';
import { hiddenFileTest, pathPattern } from './hidden-files.js';

/**
 * What "git add --all" must not take along: files that are hidden here, and repositories inside this
 * one. Submodules Git lists with a mode of theirs, clones and linked worktrees as untracked folders.
 */
export async function pathsToLeaveOut(
  root: string,
  gitRunner: GitRunner,
): Promise<readonly string[]> {
  const args = ['ls-files', '--stage', '--others', '--exclude-standard', '-z'];
  const [{ stdout }, isHidden] = await Promise.all([gitRunner(root, args), hiddenFileTest(root)]);
  return stdout
    .split('\0')
    .filter((entry) => entry.startsWith('160000 ') || entry.endsWith('/') || isHidden(entry))
    .map((entry) => entry.replace(/^160000 .*?\t/, ''));
}

/** Everything but some paths, as Git reads it from a file. */
export function allBut(paths: readonly string[]): readonly string[] {
  const leaveOut = (file: string) =>
    file.includes('\uFFFD') ? `:(exclude,glob)${pathPattern(file)}` : `:(exclude,literal)${file}`;
  return ['.', ...paths.map(leaveOut)];
}
