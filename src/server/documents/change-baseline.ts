import type { DocumentSource } from '../../types/documents.js';
import type { RepositoryInfo } from '../../types/repository.js';
import type { GitRunner } from '../git/git-command.js';

type ChangeBaseline = Pick<DocumentSource, 'changeBaselineAvailable' | 'changeBaselineSource'>;

/** The text at HEAD, with which the page marks what is not published yet. */
export async function documentChangeBaselinePayload(
  repo: Pick<RepositoryInfo, 'root'>,
  relativePath: string,
  gitRunner: GitRunner | undefined,
): Promise<ChangeBaseline> {
  if (!gitRunner) return { changeBaselineAvailable: false };
  try {
    const { stdout } = await gitRunner(repo.root, ['show', `HEAD:${relativePath}`]);
    return { changeBaselineAvailable: true, changeBaselineSource: stdout };
  } catch {
    // A new file has no text at HEAD; outside a worktree there is nothing to compare with.
    const isWorktree = await isInsideWorktree(repo.root, gitRunner);
    return isWorktree
      ? { changeBaselineAvailable: true, changeBaselineSource: '' }
      : { changeBaselineAvailable: false };
  }
}

async function isInsideWorktree(root: string, gitRunner: GitRunner): Promise<boolean> {
  return gitRunner(root, ['rev-parse', '--is-inside-work-tree']).then(
    ({ stdout }) => stdout.trim() === 'true',
    () => false,
  );
}
