import type { GitRunner } from '../git-command.js';
import {
  commitGitTree,
  createImmutableGitTree,
  type SnapshotCommandRunner,
} from '../git-immutable-snapshot.js';
import { type PrivateFiles, replaceIndex } from '../git-index.js';
import { settleInterruptedWrite } from './git-interrupted-write.js';
import { applyPatch } from './git-patch.js';
import type { DirtyRemoteMergePreparation } from './git-remote-preparations.js';

/** A step that was begun and failed may have taken effect all the same. */
type StepProgress = 'none' | 'begun' | 'done';

export interface RemoteMergeProgress {
  /** Names the commit that keeps the local changes while the worktree is in between. */
  recoveryRef: string;
  patch: StepProgress;
  branch: StepProgress;
  /** What to keep from Git when the index is put back; null while it is untouched. */
  privateFiles: PrivateFiles | null;
}

export interface DirtyRemoteMerge {
  readonly preparation: DirtyRemoteMergePreparation;
  readonly gitRunner: GitRunner;
  readonly commandRunner: SnapshotCommandRunner;
}

export const RECOVERY_REFLOG_MESSAGE = 'Corvane remote merge recovery';

async function restoreBranchAndIndex(
  { preparation, gitRunner }: DirtyRemoteMerge,
  progress: RemoteMergeProgress,
): Promise<void> {
  const { repoRoot, branch, baseline, remote } = preparation;
  const branchRef = `refs/heads/${branch}`;
  const current = (await gitRunner(repoRoot, ['rev-parse', '--verify', branchRef])).stdout.trim();
  if (progress.branch === 'done' || current === remote.remoteCommit) {
    const message = 'Corvane rolled back remote merge';
    const move = [branchRef, baseline.head, remote.remoteCommit];
    await gitRunner(repoRoot, ['update-ref', '-m', message, ...move]);
  }
  if (progress.privateFiles) {
    await replaceIndex(repoRoot, 'HEAD', progress.privateFiles, gitRunner);
  }
}

/** Git removes files before it writes them: what was saved during the merge needs the ref, too. */
async function keepLaterEdits(
  { preparation, gitRunner, commandRunner }: DirtyRemoteMerge,
  recoveryRef: string,
): Promise<boolean> {
  const { repoRoot, snapshot, rebased, verificationIndexPath: indexPath } = preparation;
  const tree = await createImmutableGitTree({ repoRoot, indexPath, commandRunner });
  if (tree === rebased.tree) return false;
  const commit = await commitGitTree({
    repoRoot,
    tree,
    parent: snapshot.snapshotCommit,
    message: 'Corvane workspace during an interrupted remote merge',
    label: 'recovery commit',
    commandRunner,
  });
  const move = [recoveryRef, commit, snapshot.snapshotCommit];
  await gitRunner(repoRoot, ['update-ref', '-m', RECOVERY_REFLOG_MESSAGE, ...move]);
  return true;
}

async function restoreFiles(
  merge: DirtyRemoteMerge,
  progress: RemoteMergeProgress,
): Promise<boolean> {
  const { preparation, commandRunner } = merge;
  const { repoRoot, patchPath, snapshot, rebased } = preparation;
  let hasLaterEdits = false;
  if (progress.patch === 'done') {
    hasLaterEdits = await keepLaterEdits(merge, progress.recoveryRef);
    try {
      await applyPatch({ repoRoot, patchPath, commandRunner }, '--reverse');
      return true;
    } catch {
      // Git stopped at a file that was edited since, or halfway.
    }
  }
  const savedMeanwhile = await settleInterruptedWrite({
    repoRoot,
    wanted: snapshot.snapshotCommit,
    other: rebased.rebasedCommit,
    commandRunner,
  });
  return savedMeanwhile.length === 0 && !hasLaterEdits;
}

/**
 * Brings branch, index and files back to where they were before the merge. Answers false when that
 * failed; the recovery ref then stays.
 */
export async function rollbackInterruptedMerge(
  merge: DirtyRemoteMerge,
  progress: RemoteMergeProgress,
): Promise<boolean> {
  const { repoRoot } = merge.preparation;
  try {
    if (progress.branch !== 'none') await restoreBranchAndIndex(merge, progress);
    if (progress.patch !== 'none' && !(await restoreFiles(merge, progress))) return false;
    if (progress.recoveryRef !== '') {
      await merge.gitRunner(repoRoot, ['update-ref', '-d', progress.recoveryRef]);
    }
    return true;
  } catch {
    return false;
  }
}
