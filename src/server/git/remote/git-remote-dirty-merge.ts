import { randomBytes } from 'node:crypto';
import type { AppliedRemoteMerge, RemoteMergeFailure } from '../../../types/git.js';
import type { GitCommandRunner, GitRunner } from '../git-command.js';
import { readRepositoryChanges } from '../git-status.js';
import { ChangedMeanwhileError } from '../move/changed-meanwhile.js';
import { moveWorktree } from '../move/worktree-move.js';
import type { DirtyRemoteMergePreparation } from './git-remote-preparations.js';
import {
  allMergedPaths,
  interruptedRemoteMerge,
  preparedRemoteMergeDriftFailure,
  type RemoteMergeContext,
  successfulRemoteMerge,
} from './git-remote-results.js';

function recoveryReference(now: Date): string {
  return `refs/corvane/recovery/remote-merge-${now.getTime()}-${randomBytes(4).toString('hex')}`;
}

/**
 * Brings the remote's changes into a worktree with changes of its own, which stay uncommitted. A
 * recovery ref keeps them while the worktree is in between.
 */
export async function applyPreparedDirtyRemoteMerge(
  merge: RemoteMergeContext & {
    readonly preparation: DirtyRemoteMergePreparation;
    readonly gitRunner: GitRunner;
    readonly commandRunner: GitCommandRunner;
    readonly now: () => Date;
  },
): Promise<AppliedRemoteMerge | RemoteMergeFailure> {
  const { remote, preparation, gitRunner, commandRunner } = merge;
  const { repoRoot, branch, snapshot, rebased, changedFiles } = preparation;
  const recoveryRef = recoveryReference(merge.now());
  const move = await moveWorktree({
    repoRoot,
    branch,
    from: snapshot.baseCommit,
    to: remote.remoteCommit,
    files: { from: snapshot.snapshotCommit, to: rebased.rebasedCommit },
    reason: 'Corvane merged remote changes',
    recoveryRef,
    gitRunner,
    commandRunner,
  });
  if (move.ok) {
    // The merge is done, whether or not Git can still tell what it looks like.
    const changes = await readRepositoryChanges(repoRoot, gitRunner).catch(
      () => preparation.changes,
    );
    return successfulRemoteMerge(remote, 'preserve_local_changes', move.movedFiles, changes);
  }
  if (move.undone && move.error instanceof ChangedMeanwhileError) {
    return preparedRemoteMergeDriftFailure(merge, 'workspace_changed', changedFiles);
  }
  return interruptedRemoteMerge(merge, move.error, {
    defaultStep: 'merge remote',
    files: allMergedPaths(remote, changedFiles),
    isRolledBack: move.undone,
    recoveryRef,
  });
}
