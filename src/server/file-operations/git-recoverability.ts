import type { GitRecoverabilityReason } from '../../types/file-operations.js';
import { type GitRunner, literalPath } from '../git/git-command.js';
import { GIT_STATUS_ARGUMENTS, repositoryChangesFromPorcelain } from '../git/git-status.js';

export interface GitRecoverability {
  readonly reason: GitRecoverabilityReason;
  readonly tracked: boolean;
  /** The two letters of Git's status; empty for a file without changes. */
  readonly rawStatus: string;
}

/** Whether Git's index holds exactly what the file holds now. */
export async function fileGitRecoverability(
  root: string,
  file: string,
  gitRunner: GitRunner,
): Promise<GitRecoverability> {
  try {
    const [status, index, blob] = await Promise.all([
      gitRunner(root, [...GIT_STATUS_ARGUMENTS, '--', literalPath(file)]),
      gitRunner(root, ['ls-files', '--stage', '-z', '--', literalPath(file)]),
      gitRunner(root, ['hash-object', `--path=${file}`, '--', file]),
    ]);
    const changes = repositoryChangesFromPorcelain(status.stdout);
    const rawStatus = changes.find((change) => change.path === file)?.rawStatus ?? '';
    const entries = index.stdout.split('\0').filter((entry) => entry.endsWith(`\t${file}`));
    if (entries.length === 0) return { reason: 'untracked', tracked: false, rawStatus };
    const isUnchanged = rawStatus === '' || rawStatus.endsWith(' ');
    const isHeld = entries.some((entry) => entry.split(/\s/)[1] === blob.stdout.trim());
    return { reason: isUnchanged && isHeld ? 'git' : 'unstaged', tracked: true, rawStatus };
  } catch {
    return { reason: 'unknown', tracked: false, rawStatus: '' };
  }
}
