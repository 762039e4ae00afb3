import { randomBytes } from 'node:crypto';
import type { AppliedRemoteMerge, RemoteMergeFailure } from '../../../types/git.js';
import { readCurrentHead } from '../git-branch.js';
import { readPrivateFiles, replaceIndex } from '../git-index.js';
import { isWritten } from './git-interrupted-write.js';
import { applyPatch, checkPatch } from './git-patch.js';
import {
  allMergedPaths,
  interruptedRemoteMerge,
  preparedRemoteMergeDriftFailure,
  type RemoteMergeContext,
  successfulRemoteMerge,
} from './git-remote-results.js';
import {
  type DirtyRemoteMerge,
  RECOVERY_REFLOG_MESSAGE,
  type RemoteMergeProgress,
  rollbackInterruptedMerge,
} from './git-remote-rollback.js';
import { readRepositoryChanges } from '../git-status.js';
import { failedAt, type GitStep, runnerAt } from '../git-step.js';

function recoveryReference(now: Date): string {
  return `refs/corvane/recovery/remote-merge-${now.getTime()}-${randomBytes(4).toString('hex')}`;
}

/**
 * Brings the remote's changes into a worktree with changes of its own, which stay uncommitted. A
 * recovery ref keeps them while the worktree is in between.
 */
export async function applyPreparedDirtyRemoteMerge(
  merge: RemoteMergeContext &
    DirtyRemoteMerge & {
      readonly now: () => Date;
      /** Whether the worktree is no longer what was prepared. */
      readonly hasMoved: () => Promise<boolean>;
    },
): Promise<AppliedRemoteMerge | RemoteMergeFailure> {
  const { remote, preparation, commandRunner } = merge;
  const { repoRoot, branch, snapshot, rebased, changedFiles, patchPath } = preparation;
  const { remoteCommit } = remote;
  const at = (step: GitStep) => runnerAt(step, merge.gitRunner);
  const run = async (step: GitStep, ...args: string[]) => (await at(step)(repoRoot, args)).stdout;
  const patch = { repoRoot, patchPath, commandRunner };

  const progress: RemoteMergeProgress = {
    recoveryRef: '',
    patch: 'none',
    branch: 'none',
    privateFiles: null,
  };
  try {
    if (preparation.hasPatch) await checkPatch(patch);
    if (await merge.hasMoved()) {
      return preparedRemoteMergeDriftFailure(merge, 'workspace_changed', changedFiles);
    }
    const privateFiles = await readPrivateFiles(repoRoot, merge.gitRunner);

    progress.recoveryRef = recoveryReference(merge.now());
    const recovery = [progress.recoveryRef, snapshot.snapshotCommit];
    const message = ['-m', RECOVERY_REFLOG_MESSAGE];
    await run('create recovery ref', 'update-ref', ...message, ...recovery, '');

    if (preparation.hasPatch) {
      progress.patch = 'begun';
      await applyPatch(patch);
      progress.patch = 'done';
    }

    progress.branch = 'begun';
    const move = [`refs/heads/${branch}`, remoteCommit, snapshot.baseCommit];
    await run('advance branch', 'update-ref', '-m', 'Corvane merged remote changes', ...move);
    progress.branch = 'done';
    progress.privateFiles = privateFiles;
    await replaceIndex(repoRoot, remoteCommit, privateFiles, at('reset index'));

    const head = await readCurrentHead(merge.repo, merge.gitRunner);
    const write = { wanted: rebased.rebasedCommit, other: snapshot.snapshotCommit };
    if (head !== remoteCommit || !(await isWritten({ repoRoot, ...write, commandRunner }))) {
      const mismatch = 'The merged workspace did not match the verified snapshot.';
      throw failedAt('verify merged workspace', new Error(mismatch));
    }

    // The ref goes last: a failure up to here still needs it for the way back.
    const changes = await readRepositoryChanges(repoRoot, at('status'));
    await run('merge remote', 'update-ref', '-d', ...recovery);
    return successfulRemoteMerge(remote, 'preserve_local_changes', changes);
  } catch (error) {
    return interruptedRemoteMerge(merge, error, {
      defaultStep: 'merge remote',
      files: allMergedPaths(remote, changedFiles),
      isRolledBack: await rollbackInterruptedMerge(merge, progress),
      recoveryRef: progress.recoveryRef,
    });
  }
}
