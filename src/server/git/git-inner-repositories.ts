import path from 'node:path';
import type { RepositoryChange } from '../../types/git.js';
import { entryStatus } from '../repository/entry-types.js';
import { type GitRunner, literalPath } from './git-command.js';

/**
 * When a branch moves on, Git leaves the submodules at their old commits and then lists them as
 * changed. To publish such a one would take back what a colleague did, so only a commit that the
 * branch never had counts as a change of the user.
 */
export async function withoutOutdatedSubmodules(
  root: string,
  changes: readonly RepositoryChange[],
  gitRunner: GitRunner,
): Promise<RepositoryChange[]> {
  const isOutdated = async ({ path: file, status }: RepositoryChange) => {
    const folder = path.join(root, file);
    if (status !== 'modified' || !entryStatus(folder)?.isDirectory()) return false;
    // A submodule that was not fetched has no commit of its own.
    const { stdout } = await gitRunner(folder, ['rev-parse', '--verify', 'HEAD']).catch(() =>
      gitRunner(root, ['rev-parse', '--verify', `:0:${file}`]),
    );
    const commit = stdout.trim();
    const search = ['log', '-1', '--format=%H', `--find-object=${commit}`, '--', literalPath(file)];
    return (await gitRunner(root, search)).stdout !== '';
  };
  const outdated = await Promise.all(changes.map(isOutdated));
  return changes.filter((_change, index) => !outdated[index]);
}
