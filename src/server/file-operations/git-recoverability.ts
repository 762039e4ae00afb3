import type { GitRecoverabilityReason } from '../../types/file-operations.js';
import { type GitRunner, literalPath } from '../git/git-command.js';
import { GIT_STATUS_ARGUMENTS, repositoryChangesFromPorcelain } from '../git/git-status.js';

export interface GitRecoverability {
  readonly reason: GitRecoverabilityReason;
  /** The two letters of Git's status; empty for a file without changes. */
  readonly rawStatus: string;
}

/** Whether the last commit holds what the file holds now: the next sync drops what is only staged. */
export async function fileGitRecoverability(
  root: string,
  file: string,
  gitRunner: GitRunner,
): Promise<GitRecoverability> {
  try {
    // Fails for a file without a version, also where nothing was committed yet.
    const version = gitRunner(root, ['rev-parse', '--verify', '--quiet', `HEAD:${file}`]);
    const [status, committed, blob] = await Promise.all([
      gitRunner(root, [...GIT_STATUS_ARGUMENTS, '--', literalPath(file)]),
      version.catch(() => null),
      gitRunner(root, ['hash-object', `--path=${file}`, '--', file]),
    ]);
    const changes = repositoryChangesFromPorcelain(status.stdout);
    const rawStatus = changes.find((change) => change.path === file)?.rawStatus ?? '';
    if (committed === null) return { reason: 'untracked', rawStatus };
    return { reason: committed.stdout === blob.stdout ? 'git' : 'unstaged', rawStatus };
  } catch {
    return { reason: 'unknown', rawStatus: '' };
  }
}
